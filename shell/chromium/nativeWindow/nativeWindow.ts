import type { Signal } from '../../signal';
import type { Rectangle, Size } from '../../types';

export interface WindowState {
  bounds: Rectangle;
  minimized: boolean;
  maximized: boolean;
  fullScreen: boolean;
}

/** What the user may do with a window. */
export interface WindowRights {
  minimum?: Size;
  resizable: boolean;
  minimizable: boolean;
  maximizable: boolean;
}

/** A window as its surroundings see it, on a display or without one. */
export interface NativeWindow {
  /** Something about it may have changed: ask for its state. */
  readonly changed: Signal;
  state(): Promise<WindowState>;
  show(takesFocus: boolean): Promise<void>;
  hide(): Promise<void>;
  /** To front, with the focus. */
  activate(): Promise<void>;
  raise(): Promise<void>;
  forgetSelection(): Promise<void>;
  redraw(): Promise<void>;
  minimize(): Promise<void>;
  setMaximized(maximized: boolean): Promise<void>;
  setFullScreen(fullScreen: boolean): Promise<void>;
  setBounds(bounds: Partial<Rectangle>): Promise<void>;
  setRights(rights: WindowRights): Promise<void>;
  /** Above all others on every workspace, without a frame, and not in the task bar. */
  becomePopup(): Promise<void>;
  setShape(parts: Rectangle[], radius: number): Promise<void>;
}
