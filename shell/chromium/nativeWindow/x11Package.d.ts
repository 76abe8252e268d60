/** The part of the package `x11` that the shell uses; it brings no types of its own. */
declare module 'x11' {
  export type Done<Result> = (error: Error | null, result: Result) => void;

  export interface XEvent {
    name: string;
    wid: number;
    /** Of a ConfigureNotify: the window that it is about. */
    wid1?: number;
    /** Of a PropertyNotify: the property's name. */
    atom?: number;
    overrideRedirect?: boolean | number;
    /** Of a ShapeNotify: its window, and whether that has a shape of its own. */
    window?: number;
    shaped?: number;
  }

  export interface Shape {
    Op: { Set: number };
    Kind: { Bounding: number; Input: number };
    SelectInput(window: number, enable: number): void;
    Rectangles(op: number, kind: number, window: number, x: number, y: number, rectangles: number[][]): void;
  }

  export interface XClient {
    on(event: 'event', listener: (event: XEvent) => void): void;
    on(event: 'error' | 'end', listener: (error?: Error) => void): void;
    InternAtom(onlyIfExists: boolean, name: string, done: Done<number>): void;
    GetProperty(
      remove: number,
      window: number,
      name: number,
      type: number,
      offset: number,
      length: number,
      done: Done<{ type: number; format: number; data: Buffer }>,
    ): void;
    ChangeProperty(
      mode: number,
      window: number,
      name: number,
      type: number,
      format: number,
      data: Buffer,
    ): void;
    ChangeWindowAttributes(window: number, values: { eventMask?: number; backgroundPixel?: number }): void;
    /** `mapState` is 0 for a window that isn't shown. */
    GetWindowAttributes(window: number, done: Done<{ mapState: number } | undefined>): void;
    AllocID(): number;
    CreateWindow(
      window: number,
      parent: number,
      x: number,
      y: number,
      width: number,
      height: number,
      border: number,
      depth: number,
      kind: number,
      visual: number,
      values: { overrideRedirect?: boolean },
    ): void;
    MapWindow(window: number): void;
    ReparentWindow(window: number, parent: number, x: number, y: number): void;
    UnmapWindow(window: number): void;
    RaiseWindow(window: number): void;
    SendEvent(destination: number, propagate: boolean, mask: number, event: object): void;
    SendClientMessage(
      destination: number,
      window: number,
      type: number,
      format: number,
      data: number[],
    ): void;
    GetSelectionOwner(selection: number, done: Done<number>): void;
    SetSelectionOwner(owner: number, selection: number): void;
    QueryPointer(window: number, done: Done<{ rootX: number; rootY: number }>): void;
    require(extension: 'shape', done: Done<Shape>): void;
    terminate(): void;
  }

  export interface Display {
    client: XClient;
    resource_mask: number;
    screen: { root: number; pixel_width: number; pixel_height: number }[];
  }

  const x11: {
    createClient(done: Done<Display>): XClient;
    eventMask: Record<
      'SubstructureNotify' | 'SubstructureRedirect' | 'StructureNotify' | 'PropertyChange' | 'FocusChange',
      number
    >;
  };
  export default x11;
}
