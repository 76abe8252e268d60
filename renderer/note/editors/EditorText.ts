import { giveUpAfter } from '../../../common/limit';
import { PacedWork } from '../PacedWork';

export interface WriteListener {
  /** Before the first of some changes is told: ends when the page has given what was written elsewhere. Never fails. */
  onWrite: () => Promise<void>;
  /**
   * With the text that was there before: the page may have given a newer one, which the editor hasn't taken over yet.
   * May come once more after the end, when a picture has been read.
   */
  onChange: (text: string, before: string) => void;
}

interface EditorTextNeeds<Contents> extends WriteListener {
  /** What the editor holds, in its own form. */
  contents: () => Contents;
  /** The same as it is stored. */
  text: () => string;
}

/** In milliseconds: so long what is typed waits at most for what was written elsewhere. */
const patience = 2000;

/**
 * Keeps an editor and its page together. The page gives back each text that it was told, a little later, when more has
 * been typed; whatever else it gives was written elsewhere.
 */
export class EditorText<Contents> {
  /** As the page gave it, and as the editor writes it: as long as it writes that, nobody has changed anything. */
  private given = '';
  private unchanged = '';
  /** The text that the page has given last, and those that it was told since. */
  private told: { text: string; contents: Contents }[] = [];
  private readonly telling = new PacedWork(() => this.tell());

  constructor(private readonly needs: EditorTextNeeds<Contents>) {
    window.addEventListener('beforeunload', this.tellNow);
  }

  /** The editor shows just this text of the page. */
  shown(text: string): void {
    this.telling.stop();
    this.given = text;
    this.unchanged = this.needs.text();
    this.told = [{ text, contents: this.needs.contents() }];
  }

  /** The editor shows this text of the page and, in it, what was typed meanwhile. */
  merged(text: string, contents: Contents): void {
    this.told = [{ text, contents }];
    this.telling.soon();
  }

  /** Texts can only be laid together while the page doesn't know what was typed. */
  readonly changed = (): void => {
    if (!this.telling.isDue) {
      const limit = new Promise<void>(resolve => giveUpAfter(patience, resolve));
      this.holdFor(Promise.race([this.needs.onWrite(), limit]));
    }
    this.telling.soon();
  };

  /** What is typed meanwhile is told afterwards, unless that may be too late. */
  holdFor(reason: Promise<unknown>): void {
    void this.telling.holdFor(reason);
  }

  /** For moments after which it may be too late. */
  readonly tellNow = (): void => this.telling.ifDue();

  isKnown(text: string): boolean {
    const place = this.told.findLastIndex(known => isSame(known.text, text));
    if (place < 0) return false;
    this.told.splice(0, place);
    this.told[0]!.text = text;
    return true;
  }

  /** What the page's last text looked like in the editor. */
  get lastGiven(): Contents {
    return this.told[0]!.contents;
  }

  end(): void {
    window.removeEventListener('beforeunload', this.tellNow);
    this.tellNow();
  }

  private tell(): void {
    const written = this.needs.text();
    const text = written === this.unchanged ? this.given : written;
    const before = this.told.at(-1)!.text;
    if (text === before) return;
    this.told.push({ text, contents: this.needs.contents() });
    this.needs.onChange(text, before);
  }
}

/** The service may have its own ends of lines. */
const isSame = (one: string, other: string) => one === other || withPlainEnds(one) === withPlainEnds(other);

const withPlainEnds = (text: string) => text.replace(/\r\n?/g, '\n');
