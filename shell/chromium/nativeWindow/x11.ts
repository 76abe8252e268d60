import { setTimeout as sleep } from 'node:timers/promises';
import x11, { type Display, type Shape, type XClient, type XEvent } from 'x11';
import { Signal } from '../../signal';
import type { Point, Rectangle, Size } from '../../types';
import { within } from '../limit';
import type { Edges } from './wholeWithin';

const { SubstructureNotify, SubstructureRedirect, StructureNotify, PropertyChange } = x11.eventMask;

const staticGravity = 10;
/** The server's own name for what was selected last. */
const primary = 1;
/** A window manager that says nothing about its frames draws none, or keeps windows on the screen by itself. */
const frameLimitMs = 50;
/** Without the X server the client doesn't start. Right after a log-in it may be busy for long. */
const connectLimitMs = 60_000;

/** The number by which the X server knows a window. */
export type XWindow = number;

/** What the browser's protocol can't do with a window: hide it, put it in front, take its frame away. */
export class X11 {
  /** A window is there, and not yet on the screen. */
  readonly created = new Signal<[window: XWindow]>();
  /** A window has come on the screen. */
  readonly mapped = new Signal<[window: XWindow]>();
  /** Its place or its state has changed. */
  readonly changed = new Signal<[window: XWindow]>();
  /** A window has a new name. */
  readonly named = new Signal<[window: XWindow, name: string]>();
  /** This window has the focus; 0: none. */
  readonly focused = new Signal<[window: XWindow]>();
  isGone = false;
  private readonly propertyChanged = new Signal<[window: XWindow, atom: number | undefined]>();
  private readonly atoms = new Map<string, Promise<number>>();
  private shape?: Promise<Shape>;
  /** What cuts a window to its shape. */
  private readonly cuts = new Map<XWindow, () => void>();
  private readonly client: XClient;
  private readonly root: XWindow;
  /** The part of each number that a program chooses itself. */
  private readonly idsOfProgram: number;

  private constructor(display: Display) {
    this.client = display.client;
    this.root = display.screen[0]!.root;
    this.idsOfProgram = display.resource_mask;
    // Most errors are about a window that has just gone.
    this.client.on('error', () => {});
    this.client.on('event', event => this.take(event));
    this.client.on('end', () => {
      this.isGone = true;
    });
    this.client.ChangeWindowAttributes(this.root, { eventMask: SubstructureNotify | PropertyChange });
  }

  static async connect(): Promise<X11> {
    const open = () =>
      new Promise<Display>((resolve, reject) => {
        const client = x11.createClient((error, found) => (error ? reject(error) : resolve(found)));
        client.on('error', error => reject(error));
      });
    // The server hangs up on a program that stands still for a minute before its first word.
    return new X11(await within(open().catch(open), connectLimitMs, 'The X server'));
  }

  show(window: XWindow): void {
    this.client.MapWindow(window);
  }

  /** As a program withdraws its own window: the window manager must hear of it too. */
  hide(window: XWindow): void {
    this.client.UnmapWindow(window);
    const event = { name: 'UnmapNotify', event: this.root, wid: window, fromConfigure: false };
    this.client.SendEvent(this.root, false, SubstructureRedirect | SubstructureNotify, event);
  }

  /** Has the program draw the whole window anew. */
  redraw(window: XWindow): void {
    const [width, height] = [0xffff, 0xffff];
    const event = { name: 'Expose', seq: 0, wid: window, x: 0, y: 0, width, height, count: 0 };
    this.client.SendEvent(window, false, 0, event);
  }

  /** What the window shows until the browser has drawn in it; the colour is "#RRGGBB" or "#AARRGGBB". */
  setBackground(window: XWindow, colour: string): void {
    const backgroundPixel = Number.parseInt(colour.slice(1).padStart(8, 'f'), 16);
    this.client.ChangeWindowAttributes(window, { backgroundPixel });
  }

  async setName(window: XWindow, name: string): Promise<void> {
    const [property, type] = await Promise.all([this.atom('_NET_WM_NAME'), this.atom('UTF8_STRING')]);
    this.client.ChangeProperty(0, window, property, type, 8, Buffer.from(name));
  }

  /** Only if the selection belongs to the window's program: another program may have selected something since. */
  forgetSelection(window: XWindow): void {
    this.client.GetSelectionOwner(primary, (error, owner) => {
      const isOfProgram = !error && owner !== 0 && ((owner ^ window) & ~this.idsOfProgram) === 0;
      if (isOfProgram) this.client.SetSelectionOwner(0, primary);
    });
  }

  raise(window: XWindow): void {
    this.client.RaiseWindow(window);
  }

  /** Brings it to front with the focus, out of the minimised state too. */
  async activate(window: XWindow): Promise<void> {
    await this.tellManager(window, '_NET_ACTIVE_WINDOW', [2, 0, 0]);
  }

  async minimize(window: XWindow): Promise<void> {
    const iconic = 3;
    await this.tellManager(window, 'WM_CHANGE_STATE', [iconic]);
  }

  /** At most two at once. */
  async changeStates(window: XWindow, isOn: boolean, ...names: string[]): Promise<void> {
    const atoms = await this.stateAtoms(names);
    await this.tellManager(window, '_NET_WM_STATE', [isOn ? 1 : 0, atoms[0]!, atoms[1] ?? 0, 2]);
  }

  /** Such as "FULLSCREEN" and "HIDDEN". */
  async states(window: XWindow): Promise<Set<string>> {
    const atoms = await this.numbers(window, '_NET_WM_STATE');
    const names = ['FULLSCREEN', 'HIDDEN', 'MAXIMIZED_VERT', 'MAXIMIZED_HORZ'];
    const known = await this.stateAtoms(names);
    return new Set(names.filter((_, index) => atoms.includes(known[index]!)));
  }

  async processOf(window: XWindow): Promise<number | undefined> {
    return (await this.numbers(window, '_NET_WM_PID'))[0];
  }

  /** The screen without the desktop's bars; undefined when the window manager doesn't say. */
  async workArea(): Promise<Rectangle | undefined> {
    const [x = 0, y = 0, width, height] = await this.numbers(this.root, '_NET_WORKAREA');
    return width && height ? { x, y, width, height } : undefined;
  }

  /** What the window manager will put around a window that isn't on the screen yet. */
  async frameAround(window: XWindow): Promise<Edges> {
    const extents = await this.atom('_NET_FRAME_EXTENTS');
    let stop = () => {};
    const told = new Promise<void>(resolve => {
      stop = this.propertyChanged.on((changed, name) => {
        if (changed === window && name === extents) resolve();
      });
    });
    await this.tellManager(window, '_NET_REQUEST_FRAME_EXTENTS', []);
    await Promise.race([told, sleep(frameLimitMs)]);
    stop();
    const [left = 0, right = 0, top = 0, bottom = 0] = await this.numbers(window, '_NET_FRAME_EXTENTS');
    return { left, right, top, bottom };
  }

  /** A list of numbers, each a CARDINAL or an ATOM. */
  async setNumbers(window: XWindow, name: string, type: string, values: number[]): Promise<void> {
    const data = Buffer.alloc(values.length * 4);
    for (const [index, value] of values.entries()) data.writeUInt32LE(value >>> 0, index * 4);
    this.client.ChangeProperty(0, window, await this.atom(name), await this.atom(type), 32, data);
  }

  /** For a window that isn't shown yet. */
  async setStates(window: XWindow, names: string[]): Promise<void> {
    await this.setNumbers(window, '_NET_WM_STATE', 'ATOM', await this.stateAtoms(names));
  }

  /** A window with a place of its own is put there; the window manager finds one for the others. */
  async setSizeHints(
    window: XWindow,
    { minimum, maximum, isPlaced }: { minimum?: Size; maximum?: Size; isPlaced: boolean },
  ): Promise<void> {
    const [hasPlace, hasMinimum, hasMaximum, hasGravity] = [1 << 0, 1 << 4, 1 << 5, 1 << 9];
    const hints = new Array<number>(18).fill(0);
    hints[0] =
      (isPlaced ? hasPlace : 0) | (minimum ? hasMinimum : 0) | (maximum ? hasMaximum : 0) | hasGravity;
    hints.splice(5, 4, minimum?.width ?? 0, minimum?.height ?? 0, maximum?.width ?? 0, maximum?.height ?? 0);
    // Places are those of the content: the frame goes around it.
    hints[17] = staticGravity;
    await this.setNumbers(window, 'WM_NORMAL_HINTS', 'WM_SIZE_HINTS', hints);
  }

  /** The title bar and its buttons; null: none. */
  async setFrame(
    window: XWindow,
    can: { resizable: boolean; minimizable: boolean; maximizable: boolean } | null,
  ): Promise<void> {
    const [hasFunctions, hasDecorations] = [1, 2];
    const [resize, move, minimize, maximize, close] = [1 << 1, 1 << 2, 1 << 3, 1 << 4, 1 << 5];
    const hints = [hasDecorations, 0, 0, 0, 0];
    if (can) {
      const allowed = [can.resizable && resize, can.minimizable && minimize, can.maximizable && maximize];
      const functions = allowed.reduce<number>((sum, flag) => sum | Number(flag), move | close);
      hints.splice(0, 3, hasFunctions | hasDecorations, functions, 1);
    }
    await this.setNumbers(window, '_MOTIF_WM_HINTS', '_MOTIF_WM_HINTS', hints);
  }

  /** Only these parts of the window are there, for the eye and for the mouse. */
  async setShape(window: XWindow, rectangles: Rectangle[]): Promise<void> {
    this.shape ??= new Promise((resolve, reject) =>
      this.client.require('shape', (error, found) => (error ? reject(error) : resolve(found))),
    );
    const shape = await this.shape;
    const parts = rectangles.map(({ x, y, width, height }) => [x, y, width, height]);
    const cut = () => shape.Rectangles(shape.Op.Set, shape.Kind.Bounding, window, 0, 0, parts);
    this.cuts.set(window, cut);
    shape.SelectInput(window, 1);
    cut();
  }

  pointer(): Promise<Point> {
    return new Promise((resolve, reject) =>
      this.client.QueryPointer(this.root, (error, found) =>
        error ? reject(error) : resolve({ x: found.rootX, y: found.rootY }),
      ),
    );
  }

  private take({ name, wid, wid1, window, atom, overrideRedirect, shaped }: XEvent): void {
    switch (name) {
      case 'CreateNotify':
        if (overrideRedirect) break;
        this.client.ChangeWindowAttributes(wid, { eventMask: StructureNotify | PropertyChange });
        this.created.emit(wid);
        // On a busy machine it may have come on the screen before anybody listened. An error: it is gone again.
        this.client.GetWindowAttributes(wid, (_error, found) => found?.mapState && this.mapped.emit(wid));
        break;
      case 'MapNotify':
        // Tooltips and menus pass the window manager by.
        if (!overrideRedirect) this.mapped.emit(wid);
        break;
      case 'ConfigureNotify':
        this.changed.emit(wid1 ?? wid);
        break;
      case 'PropertyNotify':
        this.propertyChanged.emit(wid, atom);
        if (wid === this.root) void this.readFocus();
        else this.changed.emit(wid);
        void this.readName(wid, atom);
        break;
      case 'ShapeNotify':
        // The browser makes its windows whole again when their size changes.
        if (window && !shaped) this.cuts.get(window)?.();
        break;
      case 'DestroyNotify':
        this.cuts.delete(wid);
    }
  }

  private async readName(window: XWindow, changed: number | undefined): Promise<void> {
    if (changed !== (await this.atom('_NET_WM_NAME'))) return;
    this.named.emit(window, String(await this.property(window, '_NET_WM_NAME')));
  }

  private async readFocus(): Promise<void> {
    const [window = 0] = await this.numbers(this.root, '_NET_ACTIVE_WINDOW');
    this.focused.emit(window);
  }

  private stateAtoms(names: string[]): Promise<number[]> {
    return Promise.all(names.map(name => this.atom(`_NET_WM_STATE_${name}`)));
  }

  private async tellManager(window: XWindow, message: string, data: number[]): Promise<void> {
    this.client.SendClientMessage(this.root, window, await this.atom(message), 32, data);
  }

  private async numbers(window: XWindow, name: string): Promise<number[]> {
    const data = await this.property(window, name);
    return Array.from({ length: Math.floor(data.length / 4) }, (_, index) => data.readUInt32LE(index * 4));
  }

  private async property(window: XWindow, name: string): Promise<Buffer> {
    const atom = await this.atom(name);
    return new Promise(resolve =>
      this.client.GetProperty(0, window, atom, 0, 0, 64, (error, found) =>
        resolve(error ? Buffer.alloc(0) : found.data),
      ),
    );
  }

  private atom(name: string): Promise<number> {
    let atom = this.atoms.get(name);
    if (!atom) {
      atom = new Promise((resolve, reject) =>
        this.client.InternAtom(false, name, (error, found) => (error ? reject(error) : resolve(found))),
      );
      this.atoms.set(name, atom);
    }
    return atom;
  }
}
