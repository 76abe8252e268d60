import { markdown } from '@codemirror/lang-markdown';
import { syntaxTree } from '@codemirror/language';
import { ChangeSet, EditorState, Prec, type Text, Transaction } from '@codemirror/state';
import { keymap } from '@codemirror/view';
import { basicSetup, EditorView } from 'codemirror';
import { translate } from '../../../foundation/i18n/i18n';
import { changesBetween } from '../changesBetween';
import { EditorText, type WriteListener } from '../EditorText';
import { LateKeys } from '../LateKeys';
import { editorWords } from './editorWords';

/** The editor of one note, in an element of its own. */
export class MarkdownText {
  private readonly view: EditorView;
  private readonly text: EditorText<Text>;
  private readonly lateKeys: LateKeys;

  constructor(parent: Element, text: string, listener: WriteListener) {
    const view = new EditorView({
      parent,
      doc: text,
      extensions: [
        Prec.high(keymap.of([{ key: 'Enter', run: endDatedLine }])),
        basicSetup,
        // Otherwise "<d" and Enter write "<data".
        markdown({ completeHTMLTags: false }),
        EditorView.lineWrapping,
        EditorView.contentAttributes.of({ 'aria-label': translate('笔记正文') }),
        EditorState.phrases.of(editorWords()),
        EditorView.updateListener.of(({ docChanged }) => docChanged && this.text.changed()),
        EditorView.domEventHandlers({
          blur: () => this.text.tellNow(),
          keydown: ({ key, ctrlKey, metaKey }, view) => {
            // The second key is that of words that are being composed.
            if ((key.length === 1 || key === 'Process') && !ctrlKey && !metaKey) keepLineEnd(view);
          },
          paste: ({ clipboardData }, view) => {
            // Whole lines bring their own.
            if (!clipboardData?.getData('text/plain').endsWith('\n')) keepLineEnd(view);
          },
        }),
      ],
    });
    this.view = view;
    // The editor has its own ends of lines. The note keeps those that it came with.
    const lineEnd = text.includes('\r\n') ? '\r\n' : '\n';
    this.text = new EditorText({
      contents: () => view.state.doc,
      text: () => view.state.doc.toString().replaceAll('\n', lineEnd),
      ...listener,
    });
    this.text.shown(text);
    this.lateKeys = new LateKeys(view.contentDOM, letters =>
      view.dispatch(view.state.replaceSelection(letters), { scrollIntoView: true, userEvent: 'input.type' }),
    );
  }

  /** Takes over what was written elsewhere, before and around what is typed here. Answers all that stands there then. */
  show(text: string): string {
    if (!this.text.isKnown(text)) this.takeOver(text);
    return this.view.state.doc.toString();
  }

  close(): void {
    this.lateKeys.close();
    this.text.end();
    this.view.destroy();
  }

  private takeOver(text: string): void {
    const { state } = this.view;
    const given = state.toText(text);
    const typed = changeFrom(this.text.lastGiven, state.doc);
    this.view.dispatch({
      changes: changeFrom(this.text.lastGiven, given).map(typed, true),
      annotations: Transaction.addToHistory.of(false),
    });
    if (typed.empty) this.text.shown(text);
    else this.text.merged(text, given);
  }
}

/** In a list the package counts on, and numbers the next lines anew. Where lines begin with dates, those would change. */
function endDatedLine(view: EditorView): boolean {
  const { state } = view;
  let node = syntaxTree(state).resolveInner(state.selection.main.from, -1);
  while (node.parent && node.name !== 'ListItem') node = node.parent;
  const list = node.parent;
  if (list?.name !== 'OrderedList' || list.parent?.name !== 'Document') return false;
  const numberOf = ({ from, to }: { from: number; to: number }) =>
    Number.parseInt(state.sliceDoc(from, to), 10);
  if (numberOf(list) <= 1) return false;
  // A list right below dates is one with them here. Below the last days of a month, the dates themselves begin anew.
  let first = node;
  while (first.prevSibling && numberOf(first.prevSibling) === numberOf(first) - 1) first = first.prevSibling;
  if (numberOf(first) <= 1 && numberOf(first.prevSibling!) < 28) return false;
  view.dispatch(state.replaceSelection('\n'), { scrollIntoView: true, userEvent: 'input' });
  return true;
}

/** Three clicks select a line with its end. New words take the place of those in it, and the next line stays one. */
function keepLineEnd(view: EditorView): void {
  const { doc, selection } = view.state;
  const { from, to } = selection.main;
  // Of a whole note nothing stays.
  if (selection.ranges.length > 1 || from === to || to === doc.length) return;
  if (doc.lineAt(from).from === from && doc.lineAt(to).from === to)
    view.dispatch({ selection: { anchor: from, head: to - 1 } });
}

function changeFrom(old: Text, now: Text): ChangeSet {
  const [before, after] = [old.toString(), now.toString()];
  const changes = changesBetween(before.split(''), after.split(''));
  return ChangeSet.of(
    changes.map(({ from, to, newFrom, newTo }) => ({ from, to, insert: after.slice(newFrom, newTo) })),
    before.length,
  );
}
