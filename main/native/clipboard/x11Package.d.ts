/** The part of the package `x11` that serves the clipboard; it brings no types of its own. */
declare module 'x11' {
  type Done<Result> = (error: Error | null, result: Result) => void;

  /** Of the extension: the clipboard has another owner. */
  interface SelectionChange {
    name: 'SelectionNotify';
    selection: number;
    /** 0 when the selection was given up. */
    owner: number;
  }

  interface SelectionAnswer {
    time: number;
    requestor: number;
    selection: number;
    target: number;
    /** Where the answer lies; 0 when there is none. */
    property: number;
  }

  interface Fixes {
    SelectionEventMask: Record<
      'SetSelectionOwner' | 'SelectionWindowDestroy' | 'SelectionClientClose',
      number
    >;
    SelectSelectionInput(window: number, selection: number, mask: number): void;
  }

  interface XClient {
    on(
      event: 'event',
      listener: (event: SelectionChange | ({ name: 'SelectionRequest' } & SelectionAnswer)) => void,
    ): void;
    on(event: 'error', listener: (error: Error) => void): void;
    AllocID(): number;
    CreateWindow(id: number, parent: number, x: number, y: number, width: number, height: number): void;
    InternAtom(onlyIfExists: boolean, name: string, done: Done<number>): void;
    ChangeProperty(
      mode: number,
      window: number,
      property: number,
      type: number,
      bits: number,
      data: Buffer | number[],
    ): void;
    SendEvent(
      window: number,
      propagate: boolean,
      mask: number,
      event: { name: 'SelectionNotify' } & SelectionAnswer,
    ): void;
    SetSelectionOwner(owner: number, selection: number): void;
    require(extension: 'fixes', done: Done<Fixes>): void;
  }

  const x11: {
    createClient(done: Done<{ client: XClient; screen: { root: number }[] }>): XClient;
  };
  export default x11;
}
