import { Signal } from '../../signal';
import type { Rectangle } from '../../types';
import type { BrowserBounds } from './browserBounds';
import type { NativeWindow, WindowState } from './nativeWindow';

/** Without a display every window has a tab strip that nobody sees, but that takes its room. */
const tabStrip = 87;

/** Nobody sees it, but it has its size, and remembers what it was told. */
export class HeadlessWindow implements NativeWindow {
  readonly changed = new Signal();
  private minimized = false;
  private maximized = false;
  private fullScreen = false;

  constructor(private readonly browser: BrowserBounds) {}

  async state(): Promise<WindowState> {
    const { minimized, maximized, fullScreen } = this;
    const { windowState: _, ...bounds } = await this.browser.get();
    bounds.height -= tabStrip;
    return { bounds, minimized, maximized, fullScreen };
  }

  async show(): Promise<void> {}
  async hide(): Promise<void> {}
  async raise(): Promise<void> {}
  async forgetSelection(): Promise<void> {}
  async redraw(): Promise<void> {}
  async setRights(): Promise<void> {}
  async becomePopup(): Promise<void> {}
  async setShape(): Promise<void> {}

  async activate(): Promise<void> {
    this.minimized = false;
    this.changed.emit();
  }

  async minimize(): Promise<void> {
    this.minimized = true;
    this.changed.emit();
  }

  async setMaximized(maximized: boolean): Promise<void> {
    this.maximized = maximized;
    await this.fill(maximized ? 'maximized' : 'normal');
  }

  async setFullScreen(fullScreen: boolean): Promise<void> {
    this.fullScreen = fullScreen;
    await this.fill(fullScreen ? 'fullscreen' : this.maximized ? 'maximized' : 'normal');
  }

  async setBounds({ height, ...bounds }: Partial<Rectangle>): Promise<void> {
    await this.browser.set({ ...bounds, height: height && height + tabStrip });
    this.changed.emit();
  }

  private async fill(state: 'normal' | 'maximized' | 'fullscreen'): Promise<void> {
    await this.browser.setState(state);
    this.changed.emit();
  }
}
