import type { GetHandlers } from './HttpGets';
import type { ReceiveReport } from './receiveMessages';

/** An answer that another thread receives. What comes while it is held back waits here, in its order. */
export class ThreadAnswer {
  private readonly waiting: ReceiveReport[] = [];
  private isPaused = false;
  private isTelling = false;
  /** Bytes that are still to come; below 0 while nobody knows. */
  private left = 0;

  constructor(
    private readonly handlers: GetHandlers,
    /** The next piece may come. */
    private readonly goOn: () => void,
    private readonly over: () => void,
  ) {}

  hear(report: ReceiveReport): void {
    this.waiting.push(report);
    this.tellWaiting();
  }

  pause(): void {
    this.isPaused = true;
  }

  resume(): void {
    this.isPaused = false;
    this.tellWaiting();
  }

  private tellWaiting(): void {
    if (this.isTelling) return;
    this.isTelling = true;
    while (!this.isPaused && this.waiting.length) this.tell(this.waiting.shift()!);
    this.isTelling = false;
  }

  private tell(report: ReceiveReport): void {
    const { handlers } = this;
    switch (report.is) {
      case 'response':
        this.left = report.length;
        handlers.onResponse(report.status, report.length, report.headers, this);
        break;
      case 'data':
        this.left -= report.bytes.length;
        handlers.onData(report.bytes);
        if (this.left) this.goOn();
        break;
      case 'end':
        this.over();
        handlers.onEnd();
        break;
      case 'error':
        this.over();
        handlers.onError(report.text);
        break;
      case 'fallback':
        this.over();
        handlers.onFallback(report.reason, report.sticky);
    }
  }
}
