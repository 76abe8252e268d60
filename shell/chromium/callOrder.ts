/**
 * Calls and synchronous reads come from a page on two roads that race each other. A read waits here until all calls
 * that were made before it have been started.
 */
export class CallOrder {
  private readonly started = new Map<string, number>();
  private waiting: { document: string; number: number; pass(): void }[] = [];

  /** All calls of a document up to this number have been started. */
  take(document: string, number: number): void {
    // A new document in the same place: the old one's numbers are of no use.
    if (number === 1) this.started.clear();
    this.started.set(document, number);
    const isNext = (read: { document: string; number: number }) =>
      read.document === document && read.number <= number;
    const passing = this.waiting.filter(isNext);
    this.waiting = this.waiting.filter(read => !isNext(read));
    for (const read of passing) read.pass();
  }

  async reached(document: string, number: number): Promise<void> {
    if ((this.started.get(document) ?? 0) >= number) return;
    await new Promise<void>(pass => this.waiting.push({ document, number, pass }));
  }
}
