import type { Target } from './target';

/** The browser's developer tools of one window, in a window of their own. */
export class DevTools {
  isOpen = false;
  private tools?: string;

  constructor(private readonly window: Promise<Target>) {}

  open(): void {
    if (this.isOpen) return;
    this.isOpen = true;
    void this.openWindow().catch(() => {
      this.isOpen = false; // without a display there are none
    });
  }

  close(): void {
    const targetId = this.tools;
    this.forget();
    if (targetId) void this.window.then(({ browser }) => browser.send('Target.closeTarget', { targetId }));
  }

  private async openWindow(): Promise<void> {
    const { id, browser } = await this.window;
    const { targetId } = await browser.send<{ targetId: string }>('Target.openDevTools', { targetId: id });
    this.tools = targetId;
    const stop = browser.on<{ targetId: string }>('Target.targetDestroyed', gone => {
      if (gone.targetId !== targetId) return;
      stop();
      if (this.tools === targetId) this.forget();
    });
    await browser.send('Target.setDiscoverTargets', { discover: true });
  }

  private forget(): void {
    this.isOpen = false;
    this.tools = undefined;
  }
}
