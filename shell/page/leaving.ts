/**
 * The browser dismisses a page in a way that leaves it no synchronous read. So its `beforeunload` handlers run
 * earlier, in the living page, and never see the real event.
 */
export class Leaving {
  private isLeaving = false;
  private isReloading = false;

  constructor() {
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
    this.isLeaving = true;
  }

  /** By the host's order: nobody is asked whether the page may go. */
  reload(): void {
    this.isReloading = true;
    this.leave();
    location.reload();
    this.isReloading = false;
  }

  get isOrdered(): boolean {
    return this.isReloading;
  }
}
