import { Signal } from '../signal';
import type { Rectangle } from '../types';
import type { BrowserBounds } from './browserBounds';
import type { NativeWindow, WindowState } from './nativeWindow';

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
    return { bounds, minimized, maximized, fullScreen };
  }

  async show(): Promise<void> {}
  async hide(): Promise<void> {}
  async raise(): Promise<void> {}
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

  async setBounds(bounds: Partial<Rectangle>): Promise<void> {
    await this.browser.set(bounds);
    this.changed.emit();
  }

  private async fill(state: 'normal' | 'maximized' | 'fullscreen'): Promise<void> {
    await this.browser.setState(state);
    this.changed.emit();
  }
}
