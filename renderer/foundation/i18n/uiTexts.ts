import { filesTexts } from './texts/files';
import { frameAndSignInTexts } from './texts/frameAndSignIn';
import { generalTexts } from './texts/general';
import { noteEditorsTexts } from './texts/noteEditors';
import { photosAndHomeTexts } from './texts/photosAndHome';
import { safeBoxTexts } from './texts/safeBox';
import { settingsAndNoticesTexts } from './texts/settingsAndNotices';
import { sharingAndNotesTexts } from './texts/sharingAndNotes';
import { transferTexts } from './texts/transfer';

/**
 * The texts that pages show: the Chinese text, which is also the key, and its English form. Labels are in
 * title case, sentences in sentence case. A word that goes with a count is "{{count, plural(one: file; other: files)}}".
 * A text that two areas show belongs to the general ones.
 */
export const uiTexts = {
  ...filesTexts,
  ...frameAndSignInTexts,
  ...generalTexts,
  ...noteEditorsTexts,
  ...photosAndHomeTexts,
  ...safeBoxTexts,
  ...settingsAndNoticesTexts,
  ...sharingAndNotesTexts,
  ...transferTexts,
};

/** A text that is not listed fails the type check instead of showing Chinese on an English screen. */
export type UiText = keyof typeof uiTexts;
