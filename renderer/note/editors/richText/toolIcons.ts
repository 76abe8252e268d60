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

const shapes = {
  background,
  bold: Bold,
  italic: Italic,
  underline: Underline,
  strike: Strikethrough,
  color: textColour,
  check: ListTodo,
  ordered: ListOrdered,
  bullet: List,
  outdent: ListIndentDecrease,
  indent: ListIndentIncrease,
  left: TextAlignStart,
  center: TextAlignCenter,
  right: TextAlignEnd,
  justify: TextAlignJustify,
  image: ImagePlus,
} satisfies Record<string, LucideIcon>;

/** The package takes pictures as markup. */
function draw(): Record<keyof typeof shapes, string> {
  const paper = document.createElement('div');
  const root = createRoot(paper);
  const drawings = Object.entries(shapes).map(([name, shape]) =>
    createElement('span', { key: name, id: name }, createElement(shape, { size: 16, 'aria-hidden': true })),
  );
  flushSync(() => root.render(drawings));
  const markups = Array.from(paper.children, drawing => [drawing.id, drawing.innerHTML]);
  root.unmount();
  return Object.fromEntries(markups);
}

const { check, ordered, bullet, outdent, indent, left, center, right, justify, ...others } = draw();
Object.assign(Quill.import('ui/icons') as object, {
  ...others,
  list: { check, ordered, bullet },
  indent: { '-1': outdent, '+1': indent },
  align: { '': left, center, right, justify },
});
