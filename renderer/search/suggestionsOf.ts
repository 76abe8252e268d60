import type { SearchHit } from './records';

const most = 5;
const filesFirst = 3;
const notesFirst = 2;

/** Three files and two notes; where there are fewer of one, more of the other. */
export function suggestionsOf(files: readonly SearchHit[], notes: readonly SearchHit[]): SearchHit[] {
  const fewFiles = files.slice(0, filesFirst);
  const shownNotes = notes.slice(0, fewFiles.length < filesFirst ? most - fewFiles.length : notesFirst);
  const shownFiles = shownNotes.length < notesFirst ? files.slice(0, most - shownNotes.length) : fewFiles;
  return [...shownFiles, ...shownNotes];
}
