import type Quill from 'quill';
import { Delta } from 'quill';

/** From so many on it matters. */
const manyLines = 50;

/**
 * The package inserts one line after the other, and for each it goes through all that are there: thousands of pasted
 * lines would take seconds. It has a quick way, too, but uses that only for whole texts.
 */
export function insertLinesAtOnce({ editor, scroll }: Quill): void {
  passOverNewLines(scroll.children);
  const applyOneByOne = editor.applyDelta.bind(editor);
  editor.applyDelta = change => {
    const insertion = longInsertionOf(change);
    if (!insertion) return applyOneByOne(change);
    const { place, length, contents } = insertion;
    const deleted = length ? editor.deleteText(place, length) : new Delta();
    return deleted.compose(editor.insertContents(place, contents));
  };
}

/** Before each insertion the package looks through all lines for the new one, which follows none yet. */
function passOverNewLines(lines: Quill['scroll']['children']): void {
  const isAmong = lines.contains.bind(lines);
  lines.contains = line => line === lines.head || (Boolean(line.prev) && isAmong(line));
}

/** Many lines in the place of what has this length, when the change is nothing else. */
function longInsertionOf({ ops }: Delta): { place: number; length: number; contents: Delta } | undefined {
  const [first] = ops;
  const place = typeof first?.retain === 'number' && !first.attributes ? first.retain : 0;
  const changes = place ? ops.slice(1) : ops;
  if (changes.some(({ retain }) => retain !== undefined)) return undefined;
  const contents = new Delta(changes.filter(({ insert }) => insert !== undefined));
  const lines = contents.reduce(
    (count, { insert }) => count + (typeof insert === 'string' ? insert.split('\n').length - 1 : 0),
    0,
  );
  if (lines < manyLines) return undefined;
  return { place, length: changes.reduce((sum, op) => sum + (op.delete ?? 0), 0), contents };
}
