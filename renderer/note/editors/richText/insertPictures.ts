import Quill, { Delta, type Range } from 'quill';
import { translate } from '../../../foundation/i18n/i18n';
import { showFailure } from '../../../kit/message/feedbackToast';
import { pictureAddress } from './pictureAddress';
import { withoutLineEnd } from './withoutLineEnd';
import { wordDone } from './wordDone';

const { USER, SILENT } = Quill.sources;

/** Puts pictures in the place of a selection. Reading them takes a while, in which the person types on. */
export async function insertPictures(
  quill: Quill,
  range: Range,
  files: (Blob | Promise<Blob>)[],
): Promise<void> {
  const { index, length } = withoutLineEnd(quill, range);
  quill.history.cutoff();
  // To the history, deleting nothing is a change, too.
  if (length) quill.deleteText(index, length, USER);
  let place = index;
  const moveAlong = (change: Delta) => {
    place = change.transformPosition(place, true);
  };
  quill.on('text-change', moveAlong);
  for (const file of files) {
    try {
      const image = await pictureAddress(await file);
      await wordDone(quill);
      const cursor = quill.getSelection()?.index;
      quill.updateContents(new Delta().retain(place).insert({ image }), USER);
      // The package would leave it before the picture.
      if (cursor === place) quill.setSelection(place + 1, SILENT);
      place++;
    } catch (error) {
      console.warn('[NoteEditor] a picture could not be read:', error);
      showFailure(translate('图片无法读取'));
    }
  }
  quill.off('text-change', moveAlong);
}
