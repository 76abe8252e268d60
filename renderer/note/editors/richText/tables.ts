import Quill, { Delta, Parchment } from 'quill';
import { TableCell } from 'quill/formats/table.js';

/** A list would leave the table, and tear it in two. */
class NoteCell extends TableCell {
  override format(name: string, value: string): void {
    if (name !== 'list') super.format(name, value);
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
Quill.register({ 'formats/table': NoteCell, 'formats/cell-break': CellBreak }, true);

/** Puts lines into one cell. */
export function inOneCell(lines: Delta): Delta {
  const cell = new Delta();
  for (const op of lines.ops) {
    if (typeof op.insert !== 'string') {
      cell.push(op);
      continue;
    }
    for (const [place, words] of op.insert.split('\n').entries()) {
      if (place) cell.insert({ 'cell-break': true });
      cell.insert(words, op.attributes);
    }
  }
  return cell;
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
  for (const table of text.querySelectorAll('table'))
    if (table.querySelector('table') || table.querySelectorAll('td').length < 2)
      for (const part of table.querySelectorAll('tr, td'))
        if (part.closest('table') === table) rename(part, 'div');
  for (const cell of text.querySelectorAll<HTMLTableCellElement>('td[colspan], td[rowspan]')) fillUp(cell);
  // Neighbours with the same number become one row, also of two tables.
  for (const [place, row] of text.querySelectorAll('tr').entries())
    for (const cell of row.cells) cell.dataset.row = String(place + 1);
}

/** Empty cells stand where a merged one reaches, so that the others stay in their columns. */
function fillUp({ cellIndex, colSpan, rowSpan, parentElement, ownerDocument }: HTMLTableCellElement): void {
  const table = parentElement!.closest('table')!;
  const width = Math.min(colSpan, Math.max(...Array.from(table.rows, row => row.cells.length)));
  let row = parentElement as HTMLTableRowElement | null;
  for (let down = 0; down < rowSpan && row; down++) {
    const next = row.cells[cellIndex + (down ? 0 : 1)] ?? null;
    for (let count = down ? 0 : 1; count < width; count++)
      row.insertBefore(ownerDocument.createElement('td'), next);
    row = row.nextElementSibling as HTMLTableRowElement | null;
  }
}

function rename(element: Element, name: string): void {
  const renamed = element.ownerDocument.createElement(name);
  for (const { name, value } of element.attributes) renamed.setAttribute(name, value);
  renamed.append(...element.childNodes);
  element.replaceWith(renamed);
}
