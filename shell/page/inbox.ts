// A page may put others in its place.
const { MessageChannel } = globalThis;

/**
 * Hears what the host has delivered together, each message in a turn of its own: whatever waits for one of them goes on
 * before the next is heard.
 */
export class Inbox {
  private readonly waiting: (() => void)[] = [];
  private readonly turns = new MessageChannel();

  constructor(private readonly hear: (message: string) => void) {
    this.turns.port1.onmessage = () => this.waiting.shift()!();
  }

  /** Answers a promise while some of it waits for its turn. */
  add(delivery: string): Promise<void> | undefined {
    const messages = delivery.split('\n');
    const first = this.waiting.length ? undefined : messages.shift();
    for (const message of messages) this.inTurn(() => this.hear(message));
    const rest = messages.length ? new Promise<void>(heard => this.inTurn(heard)) : undefined;
    // Last, since it may throw, and the others come all the same.
    if (first !== undefined) this.hear(first);
    return rest;
  }

  private inTurn(work: () => void): void {
    this.waiting.push(work);
    this.turns.port2.postMessage(0);
  }
}
