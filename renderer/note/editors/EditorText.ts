import { PacedWork } from '../PacedWork';

interface EditorTextNeeds<Contents> {
  /** What the editor holds, in its own form. */
  contents: () => Contents;
  /** The same as it is stored. */
  text: () => string;
  onChange: (text: string) => void;
}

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
    this.changed();
  }

  readonly changed = (): void => this.telling.soon();

  /** For moments after which it may be too late. */
  readonly tellNow = (): void => this.telling.ifDue();

  isKnown(text: string): boolean {
    const place = this.told.findLastIndex(known => known.text === text);
    if (place > 0) this.told.splice(0, place);
    return place >= 0;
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
    if (text === this.told.at(-1)?.text) return;
    this.told.push({ text, contents: this.needs.contents() });
    this.needs.onChange(text);
  }
}
