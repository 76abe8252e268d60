import type { Connection } from './connection';

/**
 * Keys of the browser that have no meaning here. They act on the whole window: one press of Ctrl+R would reload all
 * tabs. Written as Control, Alt and Shift before the key.
 */
const browserKeys = new Set([
  ...['F1', 'F5', 'F6', 'F7', 'F10', 'F11', 'F12', 'C+F4', 'C+F5', 'S+F5', 'S+Escape'],
  ...['A+ArrowLeft', 'A+ArrowRight', 'A+Home', 'A+d', 'A+e', 'A+f', 'A+Enter', 'AS+t', 'AS+a', 'AS+i'],
  ...['C+Tab', 'CS+Tab', 'C+PageUp', 'C+PageDown', 'CS+PageUp', 'CS+PageDown'],
  ...['C+n', 'C+t', 'C+r', 'C+o', 'C+p', 'C+s', 'C+l', 'C+j', 'C+e', 'C+m', 'C+q'],
  ...['CS+n', 'CS+t', 'CS+w', 'CS+r', 'CS+o', 'CS+p', 'CS+i', 'CS+j', 'CS+c', 'CS+m', 'CS+a', 'CS+b'],
  ...['CS+d', 'CS+e', 'CS+l', 'CS+y', 'CS+q', 'CS+u', 'CS+Delete', 'C+F6', 'CS+F6'],
  ...['C++', 'CS++', 'C+-', 'CS+_', 'C+=', ...Array.from({ length: 10 }, (_, digit) => `C+${digit}`)],
]);

/** Editors use these themselves, and skip a key that was prevented before it reached them. */
const editorKeys = new Set(['C+b', 'C+d', 'C+f', 'C+g', 'C+h', 'C+k', 'C+u', 'CS+g', 'F3', 'S+F3']);

/** In pixels: touchpads send many small ones. */
const wheelStep = 50;

export function watchKeys(connection: Connection): void {
  window.addEventListener(
    'keydown',
    event => {
      if (!event.isTrusted) return;
      const { key, shiftKey: shift, ctrlKey: control, altKey: alt, metaKey: meta } = event;
      // What is typed is the page's own affair. A held F11 would fill the screen and give it back in turns.
      if (control || alt || meta || (key.length > 1 && !event.repeat))
        connection.tell({ kind: 'key', key: { key, shift, control, alt, meta } });
      const name = nameOf(event);
      if (browserKeys.has(name)) event.preventDefault();
      else if (editorKeys.has(name)) preventLast('keydown');
    },
    true,
  );
  let turned = 0;
  // With Control the wheel is a key, unless the page has its own use for it.
  window.addEventListener(
    'wheel',
    event => {
      if (!event.isTrusted || !event.ctrlKey || event.defaultPrevented) return;
      turned += event.deltaY;
      if (Math.abs(turned) < wheelStep) return;
      const key = turned < 0 ? '+' : '-';
      turned = 0;
      connection.tell({ kind: 'key', key: { key, shift: false, control: true, alt: false, meta: false } });
    },
    { passive: true },
  );
  window.addEventListener('contextmenu', () => preventLast('contextmenu'), true);
}

function nameOf({ key, shiftKey, ctrlKey, altKey }: KeyboardEvent): string {
  const held = `${ctrlKey ? 'C' : ''}${altKey ? 'A' : ''}${shiftKey ? 'S' : ''}`;
  const name = key.length === 1 ? key.toLowerCase() : key;
  return held ? `${held}+${name}` : name;
}

/** Registered while the event is on its way down, a listener is the last to see it on its way up. */
function preventLast(type: 'keydown' | 'contextmenu'): void {
  window.addEventListener(type, event => event.preventDefault(), { once: true });
}
