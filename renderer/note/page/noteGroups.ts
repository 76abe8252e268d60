import { validateFileName } from '../../drive/validateFileName';
import { translate } from '../../foundation/i18n/i18n';
import { defaultNoteGroupName, noteRecycleGroup } from '../noteSlice';
import type { NoteGroup } from '../records';

/** What other programs keep there isn't for this page. */
const hiddenNoteGroupNames: readonly string[] = ['名片夹', '收藏文章'];

/** Those that notes are put into. The deleted ones have a place of their own. */
export const placesOf = (groups: readonly NoteGroup[]): NoteGroup[] =>
  groups.filter(
    ({ groupName }) => !hiddenNoteGroupNames.includes(groupName) && groupName !== noteRecycleGroup.name,
  );

/** The group that every account has is called so by the service, in Chinese. */
export const noteGroupDisplayName = (name: string): string =>
  name === defaultNoteGroupName ? translate('未分组') : name;

/** Notes without a group lie in "未分组". */
export const groupOfNote = (groups: readonly NoteGroup[], groupId: number): NoteGroup | undefined =>
  groups.find(group => group.groupId === groupId) ??
  groups.find(({ groupName }) => groupName === defaultNoteGroupName);

/** Why no group can be called so; empty when one can. */
export const problemWithName = (name: string, groups: readonly NoteGroup[]): string =>
  validateFileName(name) ||
  (groups.some(({ groupName }) => groupName === name) ? translate('已有同名的分组') : '');
