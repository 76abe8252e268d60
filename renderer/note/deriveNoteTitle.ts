import type { NoteItem } from './records';

/** In code units. */
const longestTitle = 30;

/** Notes are called after their first line. Empty when that has no words. */
export function deriveNoteTitle(content: string, editorType: NoteItem['editorType']): string {
  const line =
    editorType === 'markdown'
      ? content.split('\n', 1)[0]!.replace(/^#+\s*/, '')
      : wordsOf(/<p\b[^>]*>(.*?)<\/p>/i.exec(content)?.[1] ?? '');
  return cut(line.trim());
}

function wordsOf(html: string): string {
  // Without the tags, which may hold megabytes of pictures, there is little left to read.
  const text = html.replace(/<[^>]*>/g, '').replaceAll('&nbsp;', ' ');
  return text.includes('&') ? new DOMParser().parseFromString(text, 'text/html').body.textContent : text;
}

/** No sign is halved, also none that is made of several, such as a family. */
function cut(text: string): string {
  for (const { segment, index } of new Intl.Segmenter().segment(text))
    if (index + segment.length > longestTitle) return text.slice(0, index);
  return text;
}
