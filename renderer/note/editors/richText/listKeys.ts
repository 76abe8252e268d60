import type Quill from 'quill';
import type { Range } from 'quill';
import ListItem from 'quill/formats/list.js';
import Keyboard, { type Context } from 'quill/modules/keyboard.js';

type Handler = (this: { quill: Quill }, range: Range, context: Context, binding: never) => unknown;

const { bindings } = Keyboard.DEFAULTS;
const packaged = (name: string) => (bindings[name] as { handler: Handler }).handler;
const [autofill, enter] = ['list autofill', 'checklist enter'].map(packaged) as [Handler, Handler];

/** Lists count from one. Any other number at the beginning of a line, such as that of a date, would be gone. */
const beginList: Handler = function (range, context, binding) {
  const number = Number(/\d+/.exec(context.prefix)?.[0] ?? 1);
  const isCounted = number === 1 || (number > 0 && number === placeInList(context.line));
  return isCounted ? autofill.call(this, range, context, binding) : true;
};

/** A new item isn't ticked. In front of a ticked one it stands above that, which keeps its tick. */
const leaveTicked: Handler = function (range, context, binding) {
  if (context.offset) return enter.call(this, range, context, binding);
  const item = { ...context.line.formats(), list: 'unchecked' };
  this.quill.updateContents([{ retain: range.index }, { insert: '\n', attributes: item }], 'user');
  this.quill.setSelection(range.index + 1, 'silent');
  this.quill.scrollSelectionIntoView();
  return false;
};

/** In place of the package's own. */
export const listKeys = {
  'list autofill': { handler: beginList },
  'checklist enter': { handler: leaveTicked },
};

function placeInList(line: unknown): number {
  let place = 0;
  for (let item = line; item instanceof ListItem && item.formats().list === 'ordered'; item = item.prev)
    place++;
  return place;
}
