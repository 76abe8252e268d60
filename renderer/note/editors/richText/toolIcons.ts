import {
  Bold,
  createLucideIcon,
  ImagePlus,
  Italic,
  List,
  ListIndentDecrease,
  ListIndentIncrease,
  ListOrdered,
  ListTodo,
  type LucideIcon,
  Strikethrough,
  TextAlignCenter,
  TextAlignEnd,
  TextAlignJustify,
  TextAlignStart,
  Underline,
} from 'lucide-react';
import Quill from 'quill';
import { createElement } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';

/** The package draws the chosen colour into the part with this class. */
const colourPart = { className: 'ql-color-label' };

const textColour = createLucideIcon({
  name: 'text-colour',
  node: [
    ['line', { key: 'colour', x1: 4, x2: 20, y1: 20, y2: 20, ...colourPart }],
    ['path', { key: 'letter', d: 'm6 16 6-12 6 12M8 12h8' }],
  ],
});

const background = createLucideIcon({
  name: 'background',
  node: [
    ['path', { key: 'colour', d: 'm9 11-6 6v3h9l3-3', ...colourPart }],
    ['path', { key: 'pen', d: 'm22 12-4.6 4.6a2 2 0 0 1-2.8 0l-5.2-5.2a2 2 0 0 1 0-2.8L14 4' }],
  ],
});

/** The package takes pictures as markup. */
const drawing = document.createElement('span');
const root = createRoot(drawing);
function markupOf(icon: LucideIcon): string {
  flushSync(() => root.render(createElement(icon, { size: 16, 'aria-hidden': true })));
  return drawing.innerHTML;
}

Object.assign(Quill.import('ui/icons') as object, {
  background: markupOf(background),
  bold: markupOf(Bold),
  italic: markupOf(Italic),
  underline: markupOf(Underline),
  strike: markupOf(Strikethrough),
  color: markupOf(textColour),
  list: { check: markupOf(ListTodo), ordered: markupOf(ListOrdered), bullet: markupOf(List) },
  indent: { '-1': markupOf(ListIndentDecrease), '+1': markupOf(ListIndentIncrease) },
  align: {
    '': markupOf(TextAlignStart),
    center: markupOf(TextAlignCenter),
    right: markupOf(TextAlignEnd),
    justify: markupOf(TextAlignJustify),
  },
  image: markupOf(ImagePlus),
});
root.unmount();
