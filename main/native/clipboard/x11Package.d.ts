/** The part of the package `x11` that watches the clipboard; it brings no types of its own. */
declare module 'x11' {
  type Done<Result> = (error: Error | null, result: Result) => void;

  interface SelectionEvent {
    name: string;
    selection: number;
    /** 0 when the selection was given up. */
    owner: number;
  }

  interface Fixes {
    SelectionEventMask: Record<
      'SetSelectionOwner' | 'SelectionWindowDestroy' | 'SelectionClientClose',
      number
    >;
    SelectSelectionInput(window: number, selection: number, mask: number): void;
  }

  interface XClient {
    on(event: 'event', listener: (event: SelectionEvent) => void): void;
    on(event: 'error', listener: (error: Error) => void): void;
    InternAtom(onlyIfExists: boolean, name: string, done: Done<number>): void;
    SetSelectionOwner(owner: number, selection: number): void;
    require(extension: 'fixes', done: Done<Fixes>): void;
  }

  const x11: {
    createClient(done: Done<{ client: XClient; screen: { root: number }[] }>): XClient;
  };
  export default x11;
}
