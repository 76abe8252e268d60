import { useMemo } from 'react';
import { renderMarkdown } from '../foundation/html/renderMarkdown';
import { sanitizeHtml } from '../foundation/html/sanitizeHtml';
import { joinClasses } from '../kit';
import type { NotePreview } from './records';
import '../../resources/look/noteText.css';

/** The text of a note, to be read. */
export function NoteText({ content, editorType }: NotePreview) {
  const isMarkdown = editorType === 'markdown';
  const html = useMemo(
    () => (isMarkdown ? renderMarkdown(content) : sanitizeHtml(content)),
    [content, isMarkdown],
  );
  return (
    <div
      className={joinClasses('note-text', isMarkdown && 'note-text--markdown')}
      data-theme="light"
      dangerouslySetInnerHTML={{ __html: html }}
    />
  );
}
