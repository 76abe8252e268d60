import type { Connection } from './connection';

/**
 * The browser dismisses a page in a way that leaves it no synchronous read. So its `beforeunload` handlers run
 * earlier, in the living page, and never see the real event.
 */
export class Leaving {
  private isLeaving = false;
  private isSent = false;

  constructor(private readonly connection: Connection) {
    window.addEventListener(
      'beforeunload',
      event => {
        if (!event.isTrusted) return;
        event.stopImmediatePropagation();
        // The close button of the window: the browser asks the host, which decides.
        if (window === window.top && !this.isLeaving) event.preventDefault();
        this.isLeaving = false;
      },
      true,
    );
  }

  leave(): void {
    window.dispatchEvent(new Event('beforeunload', { cancelable: true }));
    this.connection.passAll();
    this.isLeaving = true;
  }

  reload(): void {
    this.send(() => location.reload());
  }

  /** Navigates as the page itself would: the browser lets it go only where such a page may. */
  goTo(url: string): void {
    this.send(() => location.assign(url));
  }

  get isOrdered(): boolean {
    return this.isSent;
  }

  /** By the host's order: nobody is asked whether the page may go. */
  private send(go: () => void): void {
    this.isSent = true;
    this.leave();
    go();
    this.isSent = false;
  }
}
