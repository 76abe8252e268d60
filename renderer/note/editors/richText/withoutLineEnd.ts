import type Quill from 'quill';
import { Range } from 'quill';

/** Of a selected whole line its words alone, so that the next line stays one when something takes their place. */
export function withoutLineEnd(quill: Quill, range: Range): Range {
  const { index, length } = range;
  if (!length || quill.getLine(index)[1]) return range;
  // No next line has words. Of a whole note nothing stays.
  if (index + length === quill.getLength() - 1) return range;
  return quill.getText(index + length - 1, 1) === '\n' ? new Range(index, length - 1) : range;
}
