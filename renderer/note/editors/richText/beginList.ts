import type Quill from 'quill';
import type { Range } from 'quill';
import ListItem from 'quill/formats/list.js';
import Keyboard, { type Context } from 'quill/modules/keyboard.js';

type Handler = (this: { quill: Quill }, range: Range, context: Context, binding: never) => unknown;

const { handler } = Keyboard.DEFAULTS.bindings['list autofill'] as { handler: Handler };

/** Lists count from one. Any other number at the beginning of a line, such as that of a date, would be gone. */
export const beginList: Handler = function (range, context, binding) {
  const number = Number(/\d+/.exec(context.prefix)?.[0] ?? 1);
  const isCounted = number === 1 || (number > 0 && number === placeInList(context.line));
  return isCounted ? handler.call(this, range, context, binding) : true;
};

function placeInList(line: unknown): number {
  let place = 0;
  for (let item = line; item instanceof ListItem && item.formats().list === 'ordered'; item = item.prev)
    place++;
  return place;
}
