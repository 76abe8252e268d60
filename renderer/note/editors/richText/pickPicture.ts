import type Quill from 'quill';
import { getPlatform } from '../../../foundation/platform/registry';
import { insertPictures } from './insertPictures';

/** The browser's own chooser takes a double click or Enter for a refusal. */
export async function pickPicture(quill: Quill): Promise<void> {
  const { filePaths } = await getPlatform().fs.pickFiles({ imageOnly: true });
  if (filePaths.length) await insertPictures(quill, quill.getSelection(true), filePaths.map(readFile));
}

async function readFile(path: string): Promise<Blob> {
  const answer = await fetch(`file://${path.split('/').map(encodeURIComponent).join('/')}`);
  return answer.blob();
}
