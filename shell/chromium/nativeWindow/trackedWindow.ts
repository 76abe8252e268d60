import { Signal } from '../../signal';
import type { Rectangle, Size } from '../../types';
import type { NativeWindow } from './nativeWindow';

/** What is known of a window, kept up to date from what the user and the window manager do to it. */
export abstract class TrackedWindow {
  readonly resized = new Signal();
  readonly moved = new Signal();
  readonly focusChanged = new Signal<[focused: boolean]>();
  readonly minimizedChanged = new Signal<[minimized: boolean]>();
  readonly maximizedChanged = new Signal<[maximized: boolean]>();
  readonly fullScreenChanged = new Signal<[fullScreen: boolean]>();
  destroyed = false;
  visible = false;
  minimized = false;
  maximized = false;
  fullScreen = false;
  focused = false;
  contentSize: Size;
  native?: NativeWindow;
  private isReading = false;
  private hasChanged = false;

  constructor(public bounds: Rectangle) {
    this.contentSize = { width: bounds.width, height: bounds.height };
  }

  /** The page has another size, and so has the window. */
  takeContentSize(size: Size): void {
    if (size.width === this.contentSize.width && size.height === this.contentSize.height) return;
    this.contentSize = size;
    this.resized.emit();
    void this.readState();
  }

  takeFocus(focused: boolean): void {
    if (focused === this.focused) return;
    this.focused = focused;
    this.focusChanged.emit(focused);
  }

  protected track(native: NativeWindow): void {
    this.native = native;
    native.changed.on(() => void this.readState());
    void this.readState();
  }

  private async readState(): Promise<void> {
    this.hasChanged = true;
    if (this.isReading) return;
    this.isReading = true;
    while (this.hasChanged && !this.destroyed) {
      this.hasChanged = false;
      const state = await this.native?.state().catch(() => undefined);
      if (!state || this.destroyed) break;
      const { bounds, minimized, maximized, fullScreen } = state;
      // Minimised windows lie wherever the window manager puts them aside.
      const hasMoved = !minimized && (bounds.x !== this.bounds.x || bounds.y !== this.bounds.y);
      if (!minimized) this.bounds = bounds;
      if (hasMoved) this.moved.emit();
      // A hidden window counts as minimised for some window managers.
      if (this.visible && minimized !== this.minimized)
        this.minimizedChanged.emit((this.minimized = minimized));
      if (maximized !== this.maximized) this.maximizedChanged.emit((this.maximized = maximized));
      if (fullScreen !== this.fullScreen) this.fullScreenChanged.emit((this.fullScreen = fullScreen));
    }
    this.isReading = false;
  }
}
