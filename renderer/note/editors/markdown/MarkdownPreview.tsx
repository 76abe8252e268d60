import { useEffect, useRef, useState } from 'react';
import { renderMarkdown } from '../../../foundation/html/renderMarkdown';
import { PacedWork } from '../../PacedWork';

/** Follows the text as quickly as typing allows. */
export function MarkdownPreview({ text }: { text: string }) {
  const [html, setHtml] = useState(() => renderMarkdown(text));
  const newest = useRef(text);
  const [drawing] = useState(() => new PacedWork(() => setHtml(renderMarkdown(newest.current))));

  useEffect(() => {
    if (newest.current === text) return;
    newest.current = text;
    drawing.soon();
  }, [text, drawing]);
  useEffect(() => () => drawing.stop(), [drawing]);

  return (
    <div
      className="markdown-preview note-text note-text--markdown"
      dangerouslySetInnerHTML={{ __html: html }}
    />
  );
}
