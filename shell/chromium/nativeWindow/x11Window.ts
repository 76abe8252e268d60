import { Signal, type Stop } from '../../signal';
import type { Rectangle, Size } from '../../types';
import type { BrowserBounds } from './browserBounds';
import type { NativeWindow, WindowRights, WindowState } from './nativeWindow';
import { roundedRectangle } from './roundedRectangle';
import { type Edges, roomIn, wholeWithin } from './wholeWithin';
import type { X11, XWindow } from './x11';

const allDesktops = 0xffffffff;

export class X11Window implements NativeWindow {
  readonly changed = new Signal();
  /** For a window that has gone. */
  readonly stopListening: Stop;
  private isPlaced = false;
  private isPopup = false;
  private isHidden = true;
  /** Whether the window was maximised or full screen when it was hidden. */
  private hiddenStates: string[] = [];
  /** Its place when it is neither maximised nor full screen. */
  private normalBounds?: Rectangle;
  /** The room that the screen had for the window when it was last shown. */
  private room?: Size;
  private rights: WindowRights = { resizable: true, minimizable: true, maximizable: true };

  constructor(
    private readonly x11: X11,
    readonly id: XWindow,
    private readonly browser: BrowserBounds,
    /** How many of the display's pixels stand side by side in one of the browser's now. */
    private readonly scale: () => Promise<number>,
  ) {
    this.stopListening = x11.changed.on(window => window === id && this.changed.emit());
  }

  async state(): Promise<WindowState> {
    const { windowState: _, ...bounds } = await this.browser.get();
    // Only now: window managers tell that a window is maximised before they make it larger.
    const states = await this.x11.states(this.id);
    // A hidden window has no states, and is as large as it was.
    if (!states.size && !this.isHidden) this.normalBounds = bounds;
    return {
      bounds,
      minimized: states.has('HIDDEN'),
      maximized: states.has('MAXIMIZED_VERT') && states.has('MAXIMIZED_HORZ'),
      fullScreen: states.has('FULLSCREEN'),
    };
  }

  async show(takesFocus: boolean): Promise<void> {
    // The window manager forgets them when a window is hidden.
    if (this.isPopup) await this.x11.setStates(this.id, ['ABOVE', 'SKIP_TASKBAR', 'SKIP_PAGER', 'STICKY']);
    else if (this.isHidden) {
      await this.moveOntoScreen();
      await this.x11.setStates(this.id, this.hiddenStates);
    }
    this.isHidden = false;
    if (this.isPopup) await this.x11.setNumbers(this.id, '_NET_WM_DESKTOP', 'CARDINAL', [allDesktops]);
    // A window that the user has never touched gets no focus from the window manager.
    if (!takesFocus) await this.x11.setNumbers(this.id, '_NET_WM_USER_TIME', 'CARDINAL', [0]);
    this.x11.show(this.id);
    if (takesFocus) await this.activate();
  }

  async hide(): Promise<void> {
    // So that it comes back where it was.
    this.isPlaced = true;
    await this.tellSizes();
    const states = await this.x11.states(this.id);
    this.hiddenStates = [...states].filter(state => state !== 'HIDDEN');
    this.isHidden = true;
    this.x11.hide(this.id);
  }

  activate(): Promise<void> {
    return this.x11.activate(this.id);
  }

  async forgetSelection(): Promise<void> {
    this.x11.forgetSelection(this.id);
  }

  async raise(): Promise<void> {
    this.x11.raise(this.id);
  }

  async redraw(): Promise<void> {
    this.x11.redraw(this.id);
  }

  minimize(): Promise<void> {
    return this.x11.minimize(this.id);
  }

  setMaximized(maximized: boolean): Promise<void> {
    return this.x11.changeStates(this.id, maximized, 'MAXIMIZED_VERT', 'MAXIMIZED_HORZ');
  }

  /** Not through the browser, which would lay a bubble over the page. */
  setFullScreen(fullScreen: boolean): Promise<void> {
    return this.x11.changeStates(this.id, fullScreen, 'FULLSCREEN');
  }

  async setBounds(bounds: Partial<Rectangle>): Promise<void> {
    if (bounds.x !== undefined) this.isPlaced = true;
    await this.browser.set(bounds);
    await this.tellSizes();
  }

  async setRights(rights: WindowRights): Promise<void> {
    this.rights = rights;
    await this.tellSizes();
    await this.x11.setFrame(this.id, rights);
  }

  async becomePopup(): Promise<void> {
    this.isPopup = true;
    await this.x11.setFrame(this.id, null);
  }

  async setShape(parts: Rectangle[], radius: number): Promise<void> {
    const scale = await this.scale();
    await this.x11.setShape(
      this.id,
      parts.flatMap(part => roundedRectangle(scaled(part, scale), radius * scale)),
    );
  }

  /** It may have been left half outside, or on a larger screen. */
  private async moveOntoScreen(): Promise<void> {
    const [area, frame, bounds, scale] = await Promise.all([
      this.x11.workArea(),
      this.x11.frameAround(this.id),
      this.browser.get(),
      this.scale(),
    ]);
    if (!area) return;
    const room = scaled(roomIn(area, frame), 1 / scale);
    this.room = room;
    // A maximised window gets this size when it is restored.
    const wanted = (this.hiddenStates.length && this.normalBounds) || bounds;
    const { x, y, ...size } = wholeWithin(room, wanted);
    // The window manager finds a place for the others.
    const fitting: Partial<Rectangle> = this.isPlaced ? { x, y, ...size } : size;
    const sides = Object.keys(fitting) as (keyof Rectangle)[];
    if (sides.some(side => fitting[side] !== bounds[side])) await this.setBounds(fitting);
    else await this.tellSizes();
  }

  private async tellSizes(): Promise<void> {
    const { rights, room = { width: Infinity, height: Infinity } } = this;
    const { resizable } = rights;
    // Large text makes even the least size larger than some screens, and the buttons of the frame would lie outside.
    const minimum = rights.minimum && {
      width: Math.min(rights.minimum.width, room.width),
      height: Math.min(rights.minimum.height, room.height),
    };
    const scale = await this.scale();
    const inPixels = ({ width, height }: Size) => scaled({ width, height }, scale);
    const fixed = resizable ? undefined : inPixels(await this.browser.get());
    await this.x11.setSizeHints(this.id, {
      minimum: fixed ?? (minimum && inPixels(minimum)),
      maximum: fixed,
      isPlaced: this.isPlaced,
    });
  }
}

function scaled<Lengths extends Rectangle | Edges | Size>(lengths: Lengths, scale: number): Lengths {
  const all = Object.entries(lengths).map(([name, length]) => [name, Math.round(length * scale)]);
  return Object.fromEntries(all) as Lengths;
}
