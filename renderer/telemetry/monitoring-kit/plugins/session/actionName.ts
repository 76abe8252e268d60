/**
 * Works out a readable name for a clicked element and shortens it to about 100 characters. A
 * naming attribute on it or around it comes first; otherwise the element and its parents are
 * searched from the inside out, first all of them for labels, then all for plain text. If nothing
 * fits, the name is empty.
 */
const mostParents = 10;
const longestName = 100;
const buttonInput = 'input:is([type=button], [type=submit], [type=reset])';
const ends = new Set(['BODY', 'HTML', 'HEAD']);

/** How a person would call what was clicked. An attribute on it, or around it, goes before all texts. */
export function actionName(target: Element, attribute: string): string {
  const named = target.closest(`[${attribute}]`)?.getAttribute(attribute);
  if (named) return shortened(named);
  const around = elementsFrom(target);
  for (const nameOf of [labelOf, textOf]) {
    for (const element of around) {
      const name = nameOf(element)?.trim();
      if (name) return shortened(name);
    }
  }
  return '';
}

/**
 * Takes the target and up to ten parents, 11 elements in all. A form is the last one taken, and
 * body, html and head are left out.
 */
function elementsFrom(target: Element): Element[] {
  const found: Element[] = [];
  for (
    let element: Element | null = target;
    element && found.length <= mostParents && !ends.has(element.nodeName);
    element = element.nodeName === 'FORM' ? null : element.parentElement
  ) {
    found.push(element);
  }
  return found;
}

function labelOf(element: Element): string | undefined {
  const { labels } = element as HTMLInputElement;
  const isButton = element.matches('button, label, [role=button]');
  const labelledBy = element.getAttribute('aria-labelledby')?.split(/\s+/) ?? [];
  const answers: (() => string | null | undefined)[] = [
    () => textOf(labels?.[0]),
    () => (element.matches(buttonInput) ? (element as HTMLInputElement).value : ''),
    () => (isButton ? textOf(element) : ''),
    () => element.getAttribute('aria-label'),
    () => labelledBy.map(id => textOf(document.getElementById(id))).join(' '),
    ...['alt', 'name', 'title', 'placeholder'].map(name => () => element.getAttribute(name)),
    () => (element instanceof HTMLSelectElement ? textOf(element.options[0]) : ''),
  ];
  // The answers are functions, so the later ones do not run once one has given text.
  for (const answer of answers) {
    const text = answer();
    if (text?.trim()) return text;
  }
  return undefined;
}

function textOf(element: Element | null | undefined): string {
  if (!element || (element as HTMLElement).isContentEditable) return '';
  // What is rendered of it would cost a layout at each click.
  return element.textContent ?? '';
}

function shortened(name: string): string {
  const text = name.trim().replace(/\s+/g, ' ');
  if (text.length <= longestName) return text;
  // If the 100th unit is the first half of a surrogate pair, one more is kept, as the cut would
  // split the character.
  const isHalf = /[\uD800-\uDBFF]/.test(text[longestName - 1]!);
  return `${text.slice(0, longestName + (isHalf ? 1 : 0))} [...]`;
}
