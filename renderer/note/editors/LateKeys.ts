/** In milliseconds: an editor that gets to a key so late can't keep up with what is typed. */
const late = 500;
/** So long letters are held back at most. */
const patience = 1000;

/**
 * An editor has much to do for each key. Where a slow machine leaves it behind, letters wait here for those after them, and
 * all go on together behind the last one that was written.
 */
export class LateKeys {
  private held = '';
  private heldSince = 0;
  /** The last key has written a letter. */
  private isWriting = false;
  /** What the last key writes is to wait. */
  private isHolding = false;
  private readonly end = new AbortController();

  constructor(
    element: HTMLElement,
    private readonly write: (letters: string) => void,
  ) {
    const early = { capture: true, signal: this.end.signal };
    element.addEventListener('keydown', this.take, early);
    element.addEventListener('keypress', this.hold, early);
    for (const moment of ['pointerdown', 'blur', 'beforeunload'])
      window.addEventListener(moment, this.pass, early);
  }

  close(): void {
    this.pass();
    this.end.abort();
  }

  private readonly pass = (): void => {
    const letters = this.held;
    this.held = '';
    this.isWriting = false;
    if (letters) this.write(letters);
  };

  private readonly take = (event: KeyboardEvent): void => {
    const { key, ctrlKey, altKey, metaKey, isComposing, timeStamp } = event;
    const isLetter = /^[\p{L}\p{N} ]$/u.test(key) && !(ctrlKey || altKey || metaKey || isComposing);
    const now = performance.now();
    this.isHolding = false;
    const mayWait = now - timeStamp > late && !(this.held && now - this.heldSince > patience);
    if (!isLetter || !this.isWriting || !mayWait) {
      this.pass();
      // The browser turns the blank before a letter into an ordinary one when that is typed.
      this.isWriting = isLetter && key !== ' ';
      return;
    }
    if (!this.held) {
      this.heldSince = now;
      // No timer comes before a key that is there already.
      setTimeout(this.pass);
    }
    this.isHolding = true;
    event.stopImmediatePropagation();
  };

  /** Only now is it known what an input method makes of the key. */
  private readonly hold = (event: KeyboardEvent): void => {
    if (!this.isHolding) return;
    this.held += event.key;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
}
