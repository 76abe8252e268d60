import Quill, { Delta, Parchment } from 'quill';
import Break from 'quill/blots/break.js';
import { TableCell, tableId } from 'quill/formats/table.js';
import { changesBetween } from '../changesBetween';

class NoteCell extends TableCell {
  /** A list would leave the table, and tear it in two. */
  override format(name: string, value: string): void {
    if (name !== 'list') super.format(name, value);
  }

  /** An empty line at the end has a sign of its own. Else what is typed there would get into the line before. */
  override optimize(context: Record<string, unknown>): void {
    super.optimize(context);
    const { tail } = this.children;
    const [lastBreak] = this.descendant(CellBreak, this.length() - 2);
    if (!(tail instanceof Break)) {
      if (lastBreak) this.appendChild(this.scroll.create('break'));
    } else if (tail.prev && !lastBreak) tail.remove();
  }
}

/** The package removes the sign of an empty line as soon as something stands before it. */
class EmptyLine extends Break {
  override optimize(): void {
    if (this.next || !(this.parent instanceof NoteCell)) super.optimize();
  }
}

/** Between two lines of a cell, which is a single line to the package. */
class CellBreak extends Parchment.EmbedBlot {
  static override blotName = 'cell-break';
  static override tagName = 'BR';
  static override className = 'ql-cell-break';

  /** For the clipboard. */
  html(): string {
    return '<br>';
  }
}
Quill.register(
  { 'formats/table': NoteCell, 'formats/cell-break': CellBreak, 'blots/break': EmptyLine },
  true,
);

/** Puts lines into one cell. */
export function inOneCell(lines: Delta): Delta {
  const cell = new Delta();
  for (const op of lines.ops) {
    if (typeof op.insert !== 'string') {
      cell.push(op);
      continue;
    }
    for (const [place, words] of op.insert.split(/\r?\n/).entries()) {
      if (place) cell.insert({ 'cell-break': true });
      cell.insert(words, op.attributes);
    }
  }
  return cell;
}

/** Neighbours with the same number become one row: pasted ones get numbers that no other has. */
export function withOwnRows(text: Delta): Delta {
  const mark = tableId();
  return renumbered(text, row => `${row}-${mark}`);
}

/** Rows are counted anew in each text. Here those that an older one has, too, keep its numbers. */
export function withRowsOf(older: Delta, text: Delta): Delta {
  if (!text.ops.some(({ attributes }) => attributes?.table)) return text;
  const [known, rows] = [rowsOf(older), rowsOf(text)];
  const left = [...known.keys()];
  const numbers: string[] = [];
  const mark = tableId();
  let place = 0;
  for (const { from, to, newFrom, newTo } of changesBetween([...known.values()], [...rows.values()])) {
    numbers.push(...left.slice(place, from), ...left.slice(from, Math.min(to, from + newTo - newFrom)));
    while (numbers.length < newTo) numbers.push(`${numbers.length}-${mark}`);
    place = to;
  }
  numbers.push(...left.slice(place));
  const renamed = new Map(Array.from(rows.keys(), (row, at) => [row, numbers[at]!]));
  return renumbered(text, row => renamed.get(row)!);
}

const renumbered = ({ ops }: Delta, numberOf: (row: string) => string): Delta =>
  new Delta(
    ops.map(op => {
      const row = op.attributes?.table as string | undefined;
      return row ? { ...op, attributes: { ...op.attributes, table: numberOf(row) } } : op;
    }),
  );

/** By their numbers, with what stands in them. */
function rowsOf({ ops }: Delta): Map<string, string> {
  const rows = new Map<string, string>();
  let words = '';
  for (const { insert, attributes } of ops) {
    const row = attributes?.table as string | undefined;
    words += typeof insert === 'string' ? insert : JSON.stringify(insert);
    if (row) rows.set(row, `${rows.get(row) ?? '\n'}${words}`);
    if (row || words.includes('\n')) words = row ? '' : words.slice(words.lastIndexOf('\n') + 1);
  }
  return rows;
}

export const plainText = ({ ops }: Delta): string =>
  ops
    .map(({ insert }) => (typeof insert === 'string' ? insert : insert?.['cell-break'] ? '\n' : ''))
    .join('');

/** What a cell holds, with its end. */
export function cellOf(lines: Delta): Delta {
  const end = lines.length() - 1;
  const { list, indent, ...formats } = lines.slice(end).ops[0]!.attributes ?? {};
  return inOneCell(lines.slice(0, end)).insert('\n', formats);
}

/** The package knows no heads, no merged cells and no tables in others. */
export function simplifyTables(text: Document): void {
  for (const head of text.querySelectorAll('th')) {
    const bold = text.createElement('b');
    bold.append(...head.childNodes);
    head.append(bold);
    rename(head, 'td');
  }
  // Around other tables, or a single cell, a table only arranges what is in it, as in mails.
  for (const table of text.querySelectorAll('table')) {
    if (!table.querySelector('table') && table.querySelectorAll('td').length > 1) fillUp(table);
    else
      for (const part of table.querySelectorAll('tr, td'))
        if (part.closest('table') === table) rename(part, 'div');
  }
  // Neighbours with the same number become one row, also of two tables.
  for (const [place, row] of text.querySelectorAll('tr').entries())
    for (const cell of row.cells) cell.dataset.row = String(place + 1);
}

/** Empty cells stand where a merged one reaches, so that the others stay in their columns. */
function fillUp({ rows, ownerDocument }: HTMLTableElement): void {
  // Web pages often merge a hundred columns where they mean the whole row.
  const width = Math.max(...Array.from(rows, row => row.cells.length));
  /** For each column, in how many rows from this one on a merged cell reaches into it. */
  const taken: number[] = [];
  for (const row of rows)
    for (let column = 0; column < Math.max(row.cells.length, taken.length); column++) {
      const cell = row.cells[column];
      if (taken[column]) row.insertBefore(ownerDocument.createElement('td'), cell ?? null);
      else if (cell) {
        const end = Math.min(column + cell.colSpan, Math.max(column + 1, width));
        for (let next = column; next < end; next++) taken[next] = cell.rowSpan;
      }
      if (taken[column]) taken[column]!--;
    }
}

function rename(element: Element, name: string): void {
  const renamed = element.ownerDocument.createElement(name);
  for (const { name, value } of element.attributes) renamed.setAttribute(name, value);
  renamed.append(...element.childNodes);
  element.replaceWith(renamed);
}
