import type { NoteItem } from './records';

const markdownNoteType = 6;

/** The parts of a note, as the service sends it, that hold its text. */
export interface RawNoteContent {
  note_basic_info?: { note_type?: number };
  item_markdown?: { markdown_content?: string };
  item_htmltext?: { note_html_content?: string };
}

const noteEditorTypeOf = (noteType: number | undefined): NoteItem['editorType'] =>
  noteType === markdownNoteType ? 'markdown' : 'richtext';

export function noteContentOf(note: RawNoteContent): string {
  const isMarkdown = noteEditorTypeOf(note.note_basic_info?.note_type) === 'markdown';
  const content = isMarkdown ? note.item_markdown?.markdown_content : note.item_htmltext?.note_html_content;
  return content ?? '';
}
