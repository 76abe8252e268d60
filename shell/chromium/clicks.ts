/** As long as the browser itself lets a page act on a click. */
const validMs = 5000;

/** Runs in a world of its own in every document, which the document's scripts can't reach. */
export const clickWorld = 'clicks';
export const clickBinding = 'tellClick';
export const clickScript = `for (const type of ['mousedown', 'pointerup', 'keydown'])
  addEventListener(type, event => {
    if (event.isTrusted && event.pointerType !== 'mouse' && event.key !== 'Escape') ${clickBinding}('');
  }, true);`;

/** What a person has pressed in each frame. One click is good for one thing. */
export class Clicks {
  private readonly last = new Map<string, number>();

  take(frameId: string): void {
    this.last.set(frameId, performance.now());
  }

  /** Answers false when nobody has clicked there. */
  use(frameId: string): boolean {
    const at = this.last.get(frameId);
    this.last.delete(frameId);
    return at !== undefined && performance.now() - at < validMs;
  }
}
