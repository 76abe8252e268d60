/**
 * What an engine tells its host: in order, never in the middle of a call that the host makes, and whatever the host
 * throws ends here.
 */
export class HostLine {
  private waiting: (() => void)[] = [];

  constructor(private readonly onFailure: (error: unknown) => void) {}

  tell(message: () => void): void {
    if (this.waiting.push(message) === 1) queueMicrotask(() => this.deliver());
  }

  private deliver(): void {
    const messages = this.waiting;
    this.waiting = [];
    for (const message of messages)
      try {
        message();
      } catch (error) {
        this.complain(error);
      }
  }

  private complain(error: unknown): void {
    try {
      this.onFailure(error);
    } catch {}
  }
}
