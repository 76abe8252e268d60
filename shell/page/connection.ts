import {
  type HostMessage,
  type PageAnswer,
  type PageFailure,
  type PageMessage,
  type PageQuestion,
  packedMark,
  pageBinding,
  questionAddress,
} from '../messages';
import { Inbox } from './inbox';
import { Outbox } from './outbox';

// A page may wrap its own XMLHttpRequest to watch its traffic, and must not see the host's answers go by there.
const Request = XMLHttpRequest;
const { open, send } = Request.prototype;
const responseText = Object.getOwnPropertyDescriptor(Request.prototype, 'responseText')!.get!;
const { parse, stringify } = JSON;

/** The document's road to the host. */
export class Connection {
  private readonly document = Math.random().toString(36).slice(2);
  private readonly binding = (globalThis as unknown as Record<string, (text: string) => void>)[pageBinding]!;
  private readonly listeners: ((message: HostMessage) => void)[] = [];
  private lastNumber = 0;
  /** The one whose pieces are coming. */
  private packed?: PackedText;
  /** The end of the messages that are being unpacked. */
  private unpacking?: Promise<void>;
  private readonly inbox = new Inbox(text => this.hear(text));
  private readonly outbox = new Outbox(message =>
    this.binding(`{"document":"${this.document}","number":${++this.lastNumber},"message":${message}}`),
  );

  tell(message: PageMessage): void {
    this.outbox.add(message);
  }

  /** Nothing that was told may wait any longer. */
  passAll(): void {
    this.outbox.passAll();
  }

  /** Stands still until the host has answered; throws when it refuses, or when the page's content policy does. */
  ask(question: PageQuestion): unknown {
    let text = stringify(question);
    if (question.kind === 'sync' && this.outbox.isLarge(text)) {
      this.tell({ kind: 'ahead', question });
      text = stringify({ kind: 'ahead' } satisfies PageQuestion);
    }
    this.passAll();
    const request = new Request();
    open.call(request, 'POST', questionAddress, false);
    send.call(request, `{"document":"${this.document}","after":${this.lastNumber},"question":${text}}`);
    const answer = parse(responseText.call(request) as string) as PageAnswer;
    if ('error' in answer) throw failed(answer.error);
    return answer.value;
  }

  listen(listener: (message: HostMessage) => void): void {
    this.listeners.push(listener);
  }

  /** Answers a promise when it takes more than this turn to hear all of it. */
  receive(piece: string, isLast: boolean): Promise<void> | undefined {
    if (piece.startsWith(packedMark)) {
      this.packed ??= new PackedText();
      this.packed.add(piece.slice(packedMark.length));
    }
    if (!isLast) return undefined;
    const text = this.packed?.end() ?? piece;
    this.packed = undefined;
    if (typeof text === 'string' && !this.unpacking) return this.inbox.add(text);
    // Nothing overtakes a message that takes its time.
    const heard = Promise.all([text, this.unpacking])
      .then(([whole]) => this.inbox.add(whole))
      .catch(reportError)
      .finally(() => {
        if (this.unpacking === heard) this.unpacking = undefined;
      });
    this.unpacking = heard;
    return heard;
  }

  private hear(text: string): void {
    const message = parse(text) as HostMessage;
    for (const listener of this.listeners) listener(message);
  }
}

/** An error of the page's own, with all that the host said of it. */
export function failed({ message, ...more }: PageFailure): Error {
  return Object.assign(new Error(message), more);
}

/** Unpacks a text while its pieces are coming. */
class PackedText {
  private readonly stream = new DecompressionStream('gzip');
  private readonly writer = this.stream.writable.getWriter();
  private readonly whole = this.read();

  add(piece: string): void {
    this.writer.write(Uint8Array.fromBase64(piece)).catch(() => {}); // told by the reader
  }

  end(): Promise<string> {
    this.writer.close().catch(() => {});
    return this.whole;
  }

  /** By hand, it takes a third of the time that the browser's own `Response` needs for a long text. */
  private async read(): Promise<string> {
    const reader = this.stream.readable.getReader();
    const decoder = new TextDecoder();
    let whole = '';
    for (;;) {
      const { done, value } = await reader.read();
      if (done) return whole + decoder.decode();
      whole += decoder.decode(value, { stream: true });
    }
  }
}
