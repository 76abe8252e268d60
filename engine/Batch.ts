/** Messages to another thread: all of one turn go together, since each takes its time on both sides. */
export class Batch<Message> {
  private waiting: Message[] = [];
  private handedOver: ArrayBuffer[] = [];

  constructor(private readonly send: (messages: Message[], handedOver: ArrayBuffer[]) => void) {}

  add(message: Message, handedOver?: ArrayBuffer): void {
    if (this.waiting.push(message) === 1) setImmediate(() => this.flush());
    if (handedOver) this.handedOver.push(handedOver);
  }

  private flush(): void {
    const { waiting, handedOver } = this;
    this.waiting = [];
    this.handedOver = [];
    this.send(waiting, handedOver);
  }
}
