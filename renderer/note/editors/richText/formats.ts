import Quill, { Delta, type Range } from 'quill';
import Image from 'quill/formats/image.js';
import Link from 'quill/formats/link.js';
import Clipboard from 'quill/modules/clipboard.js';
import { isSafeAddress } from '../../../foundation/html/sanitizeHtml';
import { copiedForm } from './storedForm';
import { cellOf, inOneCell, plainText, simplifyTables, withOwnRows } from './tables';
import { withoutLineEnd } from './withoutLineEnd';

/** All that a text keeps. */
export const richTextFormats = [
  ...['size', 'background', 'bold', 'italic', 'underline', 'strike', 'color', 'list', 'indent', 'align'],
  ...['image', 'link', 'script', 'table', 'cell-break'],
];

/** Keeps every address that a shown note may have. */
class NoteLink extends Link {
  static override sanitize(address: string): string {
    return isSafeAddress(address) ? address : Link.SANITIZED_URL;
  }

  static override formats(element: HTMLElement): string | null {
    const address = element.getAttribute('href');
    return address && isSafeAddress(address) ? address : null;
  }
}

class NoteImage extends Image {
  /** The package has the browser take the address apart, which lasts when the whole picture is in it. */
  static override sanitize(address: string): string {
    return isSafeAddress(address) ? address : '//:0';
  }
}

/** Blanks that HTML never merges, such as the wide one before Chinese paragraphs. The package takes them for others. */
const lastingBlanks =
  '\u3000\u1680\u2000\u2001\u2002\u2003\u2004\u2005\u2006\u2007\u2008\u2009\u200a\u2028\u2029\u202f\u205f';
/** The first of the code points that no text may contain. */
const firstStandIn = 0xfdd0;
const standInFor = (blank: string) => String.fromCharCode(firstStandIn + lastingBlanks.indexOf(blank));
const blankBehind = (standIn: string) => lastingBlanks[standIn.charCodeAt(0) - firstStandIn]!;

/** Web pages make lines and columns of any element. The package knows those by their names alone, and would join their words. */
function separate(element: HTMLElement): void {
  const { display } = element.style;
  if (/^(flex|grid)$/.test(display)) {
    const columns = Array.from(element.children).filter(child => child.textContent.trim());
    for (const column of columns.slice(1))
      if (!/\s$/.test(column.previousSibling!.textContent!)) column.before(' ');
  }
  if (
    !/^(block|flex|grid|table)$/.test(display) ||
    !element.matches('span, a, b, strong, i, em, time, label') ||
    // Such as a space or an icon.
    !(element.textContent.trim() || element.querySelector('img, br'))
  )
    return;
  const line = element.ownerDocument.createElement('div');
  element.replaceWith(line);
  line.append(element);
}

const lines =
  'p, div, h1, h2, h3, h4, h5, h6, ul, ol, li, table, caption, colgroup, col, thead, tbody, tfoot, tr, td, pre, blockquote, hr';

/** Whether it only parts the elements in the source. The package then joins the words before and behind it. */
const isBetweenLines = ({ data, previousSibling, nextSibling }: Text): boolean =>
  /^[ \t\r\n]*$/.test(data) &&
  [previousSibling, nextSibling].some(node => node instanceof Element && node.matches(lines));

/** The package keeps lines and blanks as they were typed only in `pre`. Chats and mails have others, too. */
function keepLines(part: Text): void {
  const around = part.parentElement?.closest<HTMLElement>('[style*="white-space"]');
  if (!around?.style.whiteSpace.startsWith('pre')) return;
  const typed =
    around.style.whiteSpace === 'pre-line'
      ? part.data.replace(/ *(\r?\n) */g, '$1')
      : part.data.replace(/^ | {2,}/gm, blanks => '\u00a0'.repeat(blanks.length));
  for (const [at, line] of typed.split(/\r?\n/).entries()) {
    if (at) part.before(document.createElement('br'));
    part.before(line);
  }
  part.remove();
}

const endsLine = ({ ops }: Delta): boolean => String(ops.at(-1)?.insert).endsWith('\n');
const endsPlainLine = (text: Delta): boolean => endsLine(text) && !text.ops.at(-1)!.attributes;

/** Reads HTML, of stored notes as well as pasted. */
class NoteClipboard extends Clipboard {
  constructor(...needs: ConstructorParameters<typeof Clipboard>) {
    super(...needs);
    this.addMatcher('script, noscript, template', () => new Delta());
    this.addMatcher('img', (picture, content) =>
      isSafeAddress((picture as Element).getAttribute('src') ?? '') ? content : new Delta(),
    );
    this.addMatcher('td', (_, content) => cellOf(content));
  }

  /** With the formats of the place when something is pasted there. */
  override convert(pasted: { html?: string; text?: string }, formats?: Record<string, unknown>): Delta {
    const { script, ...kept } = formats ?? {};
    const content = super.convert(pasted, kept);
    if (!formats) return content;
    const fitting =
      endsPlainLine(content) && !this.keepsLineEnd(formats)
        ? content.slice(0, content.length() - 1)
        : content;
    if (formats.table) return inOneCell(fitting);
    const lines = withOwnRows(fitting);
    const isBehindWords = this.quill.getLine(this.quill.getSelection()!.index)[1] > 0;
    // Otherwise the first cell of a table would take those words in.
    return isBehindWords && lines.ops[0]?.attributes?.table
      ? new Delta().insert('\n', kept).concat(lines)
      : lines;
  }

  /** In a list, a cell or an aligned line it only parts whole lines. Elsewhere the words before it would leave the list. */
  private keepsLineEnd({ list, table, align, indent }: Record<string, unknown>): boolean {
    if (!(list || table || align || indent)) return true;
    const { index, length } = this.quill.getSelection()!;
    return this.quill.getLine(index)[1] === 0 && this.quill.getText(index + length, 1) !== '\n';
  }

  /** In the place of a whole line, words leave its end. Whole lines and tables bring their own. */
  override onPaste(range: Range, pasted: { html?: string; text?: string }): void {
    const content = this.convert(pasted, this.quill.getFormat(range.index));
    const { index, length } = endsLine(content) ? range : withoutLineEnd(this.quill, range);
    this.quill.updateContents(new Delta().retain(index).delete(length).concat(content), Quill.sources.USER);
    this.quill.setSelection(index + content.length(), Quill.sources.SILENT);
    this.quill.scrollSelectionIntoView();
  }

  override onCopy(range: Range, isCut: boolean): { html: string; text: string } {
    const { html } = super.onCopy(range, isCut);
    const content = this.quill.getContents(range.index, range.length);
    // The package takes one end of a line from what is pasted, as if whole lines were only their words.
    // The end of a line alone has no HTML, and is pasted as text.
    const lineEnd = html && endsPlainLine(content) ? '<p></p>' : '';
    return { html: copiedForm(html) + lineEnd, text: plainText(content) };
  }

  protected override normalizeHTML(text: Document): void {
    super.normalizeHTML(text);
    simplifyTables(text);
    // Browsers put one for the line end behind bold or linked words. The package looks no further for the next line.
    for (const nothing of text.querySelectorAll('span:empty')) if (nothing.nextSibling) nothing.remove();
    // A blank behind it belongs to the words before it now.
    text.body.normalize();
    // The package doesn't read the older way to give words a colour.
    for (const words of text.querySelectorAll<HTMLElement>('font[color]'))
      words.style.color = words.getAttribute('color')!;
    for (const element of text.querySelectorAll<HTMLElement>('[style*="display"]')) separate(element);
    const walker = text.createTreeWalker(text.body, NodeFilter.SHOW_TEXT);
    const parts: Text[] = [];
    while (walker.nextNode()) parts.push(walker.currentNode as Text);
    for (const part of parts) {
      part.data = part.data.replace(new RegExp(`[${lastingBlanks}]`, 'g'), standInFor);
      if (part.parentElement?.closest('pre')) continue;
      if (isBetweenLines(part)) part.remove();
      else keepLines(part);
    }
  }

  protected override convertHTML(html: string): Delta {
    return new Delta(
      super
        .convertHTML(html)
        .map(op =>
          typeof op.insert === 'string'
            ? { ...op, insert: op.insert.replace(/[\ufdd0-\ufde0]/g, blankBehind) }
            : op,
        ),
    );
  }
}

Quill.register(
  { 'formats/link': NoteLink, 'formats/image': NoteImage, 'modules/clipboard': NoteClipboard },
  true,
);
