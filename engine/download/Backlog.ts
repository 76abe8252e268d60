const most = 8 * 2 ** 20;

/** Bytes that have arrived and aren't on the disk yet, of all files. What is on its way when it is full still fits in. */
export class Backlog {
  private bytes = 0;
  private full?: { promise: Promise<void>; open: () => void };

  /** While the answer hasn't settled, nobody should bring more. */
  add(bytes: number): Promise<void> | undefined {
    this.bytes += bytes;
    if (this.bytes <= most) return undefined;
    if (!this.full) {
      let open = () => {};
      const promise = new Promise<void>(resolve => (open = resolve));
      this.full = { promise, open };
    }
    return this.full.promise;
  }

  /** What to wait for, if it is full. */
  get room(): Promise<void> | undefined {
    return this.full?.promise;
  }

  /** Lets all go on at once: one alone might wait for a write that never comes. */
  remove(bytes: number): void {
    this.bytes -= bytes;
    if (!this.full || this.bytes > most / 2) return;
    this.full.open();
    this.full = undefined;
  }
}
