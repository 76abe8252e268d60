import { PicturesAside } from '../../../../common/PicturesAside';

const hardBlank = '\u00a0';

/** Elements made here load no pictures. */
const apart = document.implementation.createHTMLDocument();

/**
 * The HTML that a note is stored as: what the editor draws, without its helpers, in a form that says the same to every
 * browser. Half typed words are in it, too; the editor's own model has them only when they are complete.
 */
export function storedForm(editor: Element): string {
  const text = apart.importNode(editor, true);
  for (const helper of text.querySelectorAll('.ql-ui')) helper.remove();
  for (const cursor of text.querySelectorAll('.ql-cursor')) cursor.replaceWith(...cursor.childNodes);
  for (const end of text.querySelectorAll('.ql-cell-break')) end.removeAttribute('class');
  for (const list of text.querySelectorAll('ol')) splitList(list);
  for (const line of text.querySelectorAll('p, li, td')) keepBlanks(line);
  const aside = new PicturesAside();
  for (const picture of text.querySelectorAll('img')) {
    const address = picture.getAttribute('src');
    if (address) picture.setAttribute('src', aside.put(address));
  }
  return aside.giveBack(text.innerHTML);
}

/** The package gives other programs lasting blanks alone, where they find no two words and break lines within them. */
export function copiedForm(html: string): string {
  const text = apart.createElement('div');
  text.innerHTML = html.replaceAll('&nbsp;', ' ');
  const lines = text.querySelectorAll('p, li, td');
  for (const line of lines.length ? lines : [text]) keepBlanks(line);
  return text.innerHTML;
}

/** The editor keeps neighbouring lists in one element, whatever their signs are. */
function splitList(list: Element): void {
  let part: Element | undefined;
  for (const item of [...list.children]) {
    const name = item.getAttribute('data-list') === 'ordered' ? 'ol' : 'ul';
    if (part?.localName !== name) {
      part = apart.createElement(name);
      list.before(part);
    }
    part.append(item);
  }
  list.remove();
}

/** HTML merges blanks, and drops them at both ends of a line. */
function keepBlanks(line: Element): void {
  const texts = apart.createTreeWalker(line, NodeFilter.SHOW_TEXT);
  let last: Text | undefined;
  let isAfterBlank = true;
  while (texts.nextNode()) {
    const text = texts.currentNode as Text;
    const shown = text.data.replaceAll('\ufeff', '').replaceAll('\t', hardBlank.repeat(4));
    if (!shown) {
      text.data = '';
      continue;
    }
    text.data = shown.replace(/ +/g, (blanks, place) =>
      place === 0 && isAfterBlank
        ? hardBlank.repeat(blanks.length)
        : ` ${hardBlank.repeat(blanks.length - 1)}`,
    );
    isAfterBlank = shown.endsWith(' ');
    last = text;
  }
  if (last) last.data = last.data.replace(/ $/, hardBlank);
}
