import Quill, { Delta, type Op, Parchment, Range } from 'quill';
import { PicturesAside } from '../../../../common/PicturesAside';
import { sanitizeHtml } from '../../../foundation/html/sanitizeHtml';
import { translate } from '../../../foundation/i18n/i18n';
import { attempt } from '../../../kit/message/attempt';
import { changesBetween } from '../changesBetween';
import { EditorText, type WriteListener } from '../EditorText';
import { LateKeys } from '../LateKeys';
import { richTextFormats } from './formats';
import { insertLinesAtOnce } from './insertLinesAtOnce';
import { insertPictures } from './insertPictures';
import { listKeys } from './listKeys';
import { pickPicture } from './pickPicture';
import { pictureTypes } from './pictureAddress';
import { storedForm } from './storedForm';
import { withRowsOf } from './tables';
import { finishTools, richTextToolbar } from './tools';
import { withoutLineEnd } from './withoutLineEnd';
import { wordDone } from './wordDone';

const imageWithPicture = /(<img\s[^>]*?\bsrc=")(data:image\/\w+;base64,[\w+/=]+)/g;

interface RichTextNeeds extends WriteListener {
  text: string;
  placeholder: string;
  readOnly: boolean;
}

/** The editor of one note, in an element of its own. */
export class RichText {
  readonly quill: Quill;
  private readonly text: EditorText<Delta>;
  private readonly lateKeys?: LateKeys;
  /** What the page has given last. */
  private given: string;

  constructor(
    private readonly place: Element,
    { text, placeholder, readOnly, ...listener }: RichTextNeeds,
  ) {
    const paper = document.createElement('div');
    paper.className = 'note-editor__text';
    // People chose their colours on light paper.
    paper.dataset.theme = 'light';
    place.append(paper);
    const quill = new Quill(paper, {
      theme: 'snow',
      formats: richTextFormats,
      placeholder,
      readOnly,
      modules: {
        toolbar: !readOnly && {
          container: richTextToolbar,
          handlers: { image: () => void attempt(() => pickPicture(quill)) },
        },
        history: { userOnly: true },
        keyboard: { bindings: listKeys },
        table: true,
        uploader: {
          mimetypes: pictureTypes,
          handler: (range: Range, files: File[]) => void insertPictures(quill, range, files),
        },
      },
    });
    this.quill = quill;
    insertLinesAtOnce(quill);
    this.text = new EditorText({
      contents: () => quill.getContents(),
      text: () => storedForm(quill.root),
      ...listener,
    });
    quill.root.role = 'textbox';
    quill.root.ariaMultiLine = 'true';
    quill.root.ariaReadOnly = String(readOnly);
    quill.root.ariaLabel = translate('笔记正文');
    quill.setContents(this.read(text), Quill.sources.SILENT);
    this.given = text;
    this.text.shown(text);
    if (readOnly) return;
    this.lateKeys = new LateKeys(quill.root, letters => goOn(quill, letters));
    const toolbar = place.querySelector('.ql-toolbar')!;
    toolbar.classList.add('note-editor__tools');
    finishTools(quill, toolbar);
    // The package knows this key on Windows only.
    quill.keyboard.addBinding({ key: 'y', shortKey: true }, () => quill.history.redo());
    quill.on('text-change', this.text.changed);
    // Of a word that is being composed the package tells nothing.
    quill.root.addEventListener('input', this.text.changed);
    quill.root.addEventListener('blur', this.text.tellNow);
    // The browser goes to the start when a field elsewhere was written in. A press of the mouse finds its own place.
    quill.root.addEventListener('focus', () => {
      const isPlaced = quill.root.contains(getSelection()!.anchorNode);
      if (isPlaced) quill.setSelection(quill.selection.savedRange, Quill.sources.SILENT);
    });
    quill.root.addEventListener('keydown', event => {
      // The second key is that of words that are being composed.
      if ((event.key.length > 1 && event.key !== 'Process') || event.ctrlKey || event.metaKey) return;
      leaveScript(quill);
      keepLineEnd(quill);
    });
    quill.root.addEventListener('dblclick', () => leaveLineEnd(quill));
    quill.root.addEventListener('dragover', takePictures);
    quill.root.addEventListener('click', stayInLinks);
  }

  /** Takes over what was written elsewhere, before and around what is typed here. */
  async show(text: string): Promise<void> {
    this.given = text;
    if (this.text.isKnown(text)) return;
    const done = wordDone(this.quill);
    this.text.holdFor(done);
    await done;
    // The word was told all the same, and the page goes on with that.
    if (text !== this.given) return;
    const given = withRowsOf(this.text.lastGiven, this.read(text));
    const typed = changeFrom(this.text.lastGiven, this.quill.getContents());
    const change = changeFrom(this.text.lastGiven, given);
    const added = typed.transform(change);
    this.quill.updateContents(added);
    // The package moves the cursor along only while it is shown.
    const { selection } = this.quill;
    if (!selection.lastRange) {
      const { index, length } = selection.savedRange;
      selection.savedRange = new Range(added.transformPosition(index), length);
    }
    if (typed.ops.length) this.text.merged(text, given);
    else this.text.shown(text);
  }

  close(): void {
    this.lateKeys?.close();
    this.text.end();
    this.place.replaceChildren();
  }

  /** As in the package's own way to open HTML, an empty line at the end keeps the formats of the last one. */
  private read(text: string): Delta {
    const aside = new PicturesAside();
    const short = text.replace(imageWithPicture, (_, before, address) => before + aside.put(address));
    const html = `${sanitizeHtml(short)}<p><br></p>`;
    const { ops } = this.quill.clipboard.convert({ html, text: '\n' });
    const whole = ({ insert }: Op) =>
      typeof insert === 'string'
        ? aside.giveBack(insert)
        : typeof insert?.image === 'string'
          ? { image: aside.giveBack(insert.image) }
          : insert;
    return this.asHeld(new Delta(ops.map(op => ({ ...op, insert: whole(op) }))));
  }

  /** The package reads the formats of a line for its words, too, but keeps them at its end alone. */
  private asHeld({ ops }: Delta): Delta {
    const { BLOCK, INLINE } = Parchment.Scope;
    const held = new Delta();
    for (const { insert, attributes = {} } of ops)
      for (const part of typeof insert === 'string' ? insert.split(/(\n)/) : [insert!]) {
        // What belongs to neither is the size of a picture.
        const others = part === '\n' ? INLINE : BLOCK;
        const formats = Object.entries(attributes).filter(([name]) => !this.quill.scroll.query(name, others));
        held.insert(part, Object.fromEntries(formats));
      }
    return held;
  }
}

/** The package's own `diff` needs minutes for two long texts that have little in common. */
function changeFrom(old: Delta, now: Delta): Delta {
  const change = new Delta();
  let place = 0;
  for (const { from, to, newFrom, newTo } of changesBetween(placesOf(old), placesOf(now))) {
    change.retain(from - place).delete(to - from);
    for (const op of now.slice(newFrom, newTo).ops) change.push(op);
    place = to;
  }
  return change;
}

/** What stands at each place, with its formats. */
const placesOf = ({ ops }: Delta): string[] =>
  ops.flatMap(({ insert, attributes = {} }) => {
    const formats = JSON.stringify(attributes, Object.keys(attributes).sort());
    return typeof insert === 'string'
      ? Array.from({ length: insert.length }, (_, place) => insert[place] + formats)
      : JSON.stringify(insert) + formats;
  });

/** Writes as the keys themselves would, and has the package know it at once. */
function goOn(quill: Quill, letters: string): void {
  const { index } = quill.getSelection() ?? quill.selection.savedRange;
  // The browser would take the focus back, and writes nothing behind a dialog or in a hidden page.
  if (quill.hasFocus() && document.execCommand('insertText', false, letters)) {
    quill.update();
    return;
  }
  getSelection()!.getRangeAt(0).cloneRange().insertNode(new Text(letters));
  quill.update();
  quill.selection.savedRange = new Range(index + letters.length, 0);
}

/** No tool ends raised or lowered digits. What is typed behind them stands on the line again. */
function leaveScript(quill: Quill): void {
  const range = quill.getSelection();
  if (!range || range.length || !quill.getFormat(range).script) return;
  if (!quill.getContents(range.index, 1).ops[0]?.attributes?.script) quill.format('script', false);
}

/** Three clicks select a line with its end. New words take the place of those in it, and the next line stays one. */
function keepLineEnd(quill: Quill): void {
  const range = quill.getSelection();
  const replaced = range && withoutLineEnd(quill, range);
  if (replaced !== range) quill.setSelection(replaced, Quill.sources.SILENT);
}

/** Two clicks behind the last word of a line select its end, unseen. New words would join the next line to this one. */
function leaveLineEnd(quill: Quill): void {
  const range = quill.getSelection();
  if (range?.length === 1 && quill.getText(range) === '\n')
    quill.setSelection(range.index, 0, Quill.sources.SILENT);
}

/** A click on a link leads into its words, as everywhere in the text. With Control it opens. */
function stayInLinks(event: MouseEvent): void {
  const isLink = event.target instanceof Element && event.target.closest('a');
  if (isLink && !event.ctrlKey && !event.metaKey) event.preventDefault();
}

/** Files fall only where something expects them. */
function takePictures(event: DragEvent): void {
  const isPicture = ({ type }: DataTransferItem) => pictureTypes.includes(type);
  if (event.dataTransfer && Array.from(event.dataTransfer.items).some(isPicture)) event.preventDefault();
}
