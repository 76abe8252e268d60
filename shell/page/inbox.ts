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
    if (!this.waiting.length) this.hear(messages.shift()!);
    if (!messages.length) return undefined;
    for (const message of messages) this.inTurn(() => this.hear(message));
    return new Promise(heard => this.inTurn(heard));
  }

  private inTurn(work: () => void): void {
    this.waiting.push(work);
    this.turns.port2.postMessage(0);
  }
}
