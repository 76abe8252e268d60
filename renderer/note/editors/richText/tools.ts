import type Quill from 'quill';
import type BaseTheme from 'quill/themes/base.js';
import { translate } from '../../../foundation/i18n/i18n';
import { dropSecondClick } from '../../../kit/dropSecondClick';
import './toolIcons';

export const richTextToolbar = [
  [{ size: ['small', false, 'large', 'huge'] }, { background: [] }],
  ['bold', 'italic', 'underline', 'strike'],
  [{ color: [] }],
  [{ list: 'check' }, { list: 'ordered' }, { list: 'bullet' }, { indent: '-1' }, { indent: '+1' }],
  [{ align: [] }],
  ['image'],
];

/** What the package's tools lack: names in the page's language, tips, and some keys. */
export function finishTools(quill: Quill, toolbar: Element): void {
  nameTools(toolbar);
  for (const picker of (quill.theme as BaseTheme).pickers) {
    const { container } = picker;
    const choices = container.querySelector('.ql-picker-options')!;
    // It would select a word of the note, which the next key replaces.
    choices.addEventListener('click', event =>
      dropSecondClick({ currentTarget: choices, detail: (event as MouseEvent).detail }),
    );
    container.addEventListener('keydown', event => {
      if (event.key !== ' ') return;
      event.preventDefault();
      event.target!.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }));
    });
    container.addEventListener('focusout', ({ relatedTarget }) => {
      if (!container.contains(relatedTarget as Node | null)) picker.close();
    });
  }
}

function nameTools(toolbar: Element): void {
  for (const [tool, name] of Object.entries(buttonNames())) setName(toolbar.querySelector(tool)!, name);
  for (const { tool, name, choices } of pickerNames()) {
    const picker = toolbar.querySelector(`.ql-picker${tool}`)!;
    setName(picker.querySelector('.ql-picker-label')!, name);
    for (const [place, choice] of picker.querySelectorAll('.ql-picker-item').entries())
      setName(choice, choices[place]!);
  }
  showSizes(toolbar.querySelector('.ql-picker.ql-size')!);
}

/** The only tool with its choice in words. */
function showSizes(picker: Element): void {
  for (const choice of picker.querySelectorAll<HTMLElement>('.ql-picker-item'))
    choice.dataset.label = choice.title;
  picker.querySelector<HTMLElement>('.ql-picker-label')!.dataset.label = translate('标准');
}

function setName(tool: Element, name: string): void {
  tool.ariaLabel = name;
  tool.setAttribute('title', name);
}

const buttonNames = () => ({
  '.ql-bold': translate('粗体'),
  '.ql-italic': translate('斜体'),
  '.ql-underline': translate('下划线'),
  '.ql-strike': translate('删除线'),
  '.ql-list[value="check"]': translate('待办列表'),
  '.ql-list[value="ordered"]': translate('编号列表'),
  '.ql-list[value="bullet"]': translate('项目符号'),
  '.ql-indent[value="-1"]': translate('减少缩进'),
  '.ql-indent[value="+1"]': translate('增加缩进'),
  '.ql-image': translate('插入图片'),
});

const pickerNames = () => [
  { tool: '.ql-size', name: translate('字号'), choices: sizeNames() },
  { tool: '.ql-background', name: translate('背景颜色'), choices: colourNames() },
  { tool: '.ql-color', name: translate('文字颜色'), choices: colourNames() },
  {
    tool: '.ql-align',
    name: translate('对齐方式'),
    choices: [translate('左对齐'), translate('居中'), translate('右对齐'), translate('两端对齐')],
  },
];

const sizeNames = () => [translate('小号'), translate('标准'), translate('大号'), translate('特大')];

/** Of the package's palette, five rows of seven. */
function colourNames(): string[] {
  const grey = translate('灰色');
  const hues = [
    translate('红色'),
    translate('橙色'),
    translate('黄色'),
    translate('绿色'),
    translate('蓝色'),
    translate('紫色'),
  ];
  return [
    ...[translate('黑色'), ...hues],
    ...[translate('白色'), ...hues.map(colour => translate('淡{{colour}}', { colour }))],
    ...[grey, ...hues].map(colour => translate('浅{{colour}}', { colour })),
    ...[grey, ...hues.map(colour => translate('深{{colour}}', { colour }))],
    ...[
      translate('深{{colour}}', { colour: grey }),
      ...hues.map(colour => translate('暗{{colour}}', { colour })),
    ],
  ];
}
