import {
  type HostMessage,
  type PageAnswer,
  type PageFailure,
  type PageMessage,
  type PageQuestion,
  type PageQuestionEnvelope,
  pageRuntime,
  questionAddress,
} from '../messages';
import { Signal } from '../signal';
import type { KeyPress, PageCalls, ShellLog, Size } from '../types';
import { evaluate } from './evaluate';
import type { Frames } from './frames';
import { within } from './limit';
import type { FetchDispatcher, LocalAnswer, LocalRequest } from './network/fetch';
import type { FramePage, PageDocument } from './page';
import { readMessage, readQuestion } from './readMessage';

/** Calls overtaken by a read arrive within 5 ms; a page must not stand still for one that never comes. */
const overtakenLimitMs = 2000;

/**
 * Hears everything that pages tell and ask. A page can send whatever it likes: the host's handlers and keys get only
 * what comes from a frame that the host made, while it shows one of the application's own documents. Any other gets
 * nothing here that the browser wouldn't let it do by itself.
 */
export class PageDesk {
  readonly keyPressed = new Signal<[key: KeyPress]>();
  /** Of any frame: the window knows its own. */
  readonly resized = new Signal<[frameId: string, size: Size]>();
  constructor(
    private readonly needs: {
      frames: Frames;
      fetch: FetchDispatcher;
      /** The host's handlers, once there are any. */
      calls(): PageCalls | undefined;
      log: ShellLog;
    },
  ) {
    needs.frames.told.on((text, frameId, document) => this.take(text, frameId, document));
    needs.fetch.answerLocally(questionAddress, request => this.answer(request));
  }

  private take(text: string, frameId: string, sender: PageDocument): void {
    const page = this.needs.frames.pageOf(frameId);
    const envelope = readMessage(text);
    if (!envelope) {
      this.refuse(page);
      return;
    }
    const { document, number, message } = envelope;
    const own = page?.isOwn && page.shows(sender) ? page : undefined;
    own?.heard.emit();
    this.takeMessage(message, { frameId, sender, document, page, own });
    page?.callOrder.take(document, number);
  }

  private takeMessage(
    message: PageMessage,
    about: { frameId: string; sender: PageDocument; document: string; page?: FramePage; own?: FramePage },
  ): void {
    const { frameId, sender, page, own } = about;
    const { frames, calls } = this.needs;
    switch (message.kind) {
      case 'started':
      case 'behind':
        return;
      case 'resized':
        this.resized.emit(frameId, message.size);
        return;
      case 'key':
        own?.keyDown.emit(message.key);
        if (own) this.keyPressed.emit(message.key);
        return;
      case 'window':
        if (own || frames.clicks.use(frameId)) frames.pageAround(frameId)?.windowWanted.emit(message.url);
        return;
      case 'navigation':
        if (!page || this.mayNavigate(page, frameId, message.url)) sendTo(sender, message.url);
        return;
    }
    if (!own) this.refuse(page, message);
    else if (message.kind === 'send') this.run(() => calls()?.send(own, message.channel, message.args));
    else if (message.kind === 'request') void this.request(own, sender, message);
    else if (message.kind === 'ahead') own.largeMessages.keepQuestion(message.question);
    else if (message.kind === 'piece')
      this.run(() => {
        const whole = own.largeMessages.join(about.document, message);
        if (whole) this.takeMessage(whole, about);
      });
    else void this.findPaths(own, sender, message.id);
  }

  private mayNavigate(page: FramePage, frameId: string, url: string): boolean {
    return page.mayNavigate(url, page.isOwn || this.needs.frames.clicks.use(frameId));
  }

  private async request(
    page: FramePage,
    sender: PageDocument,
    { id, channel, args }: PageMessage & { kind: 'request' },
  ): Promise<void> {
    const answer = await this.answerOf(() => this.needs.calls()?.request(page, channel, args));
    sent(answer, sendable => tellSender(page, sender, { kind: 'answer', id, answer: sendable }));
  }

  private async answer({ postData, frameId }: LocalRequest): Promise<LocalAnswer> {
    const headers = { 'access-control-allow-origin': '*', 'content-type': 'application/json' };
    const page = this.needs.frames.pageOf(frameId);
    const envelope = readQuestion(postData ?? '');
    if (!envelope) {
      this.refuse(page);
      return { status: 403, headers, body: '{"error":{"message":"Refused"}}' };
    }
    const answer = await this.answerQuestion(frameId, envelope);
    return { status: 200, headers, body: sent(answer, JSON.stringify) };
  }

  private async answerQuestion(
    frameId: string,
    { document, after, question }: PageQuestionEnvelope,
  ): Promise<PageAnswer> {
    const page = this.needs.frames.pageOf(frameId);
    // Judged before the wait: by its end the frame may show another document.
    if (question.kind !== 'navigation' && !page?.isOwn) return this.refuseQuestion(page, question);
    // Frames inside a page are the page's own affair.
    if (!page) return { value: true };
    if (page.isOwn) page.heard.emit();
    await within(page.callOrder.reached(document, after), overtakenLimitMs, 'Calls of a page').catch(error =>
      this.needs.log.warn('[shell]', error),
    );
    if (question.kind === 'navigation') return { value: this.mayNavigate(page, frameId, question.url) };
    return this.answerOf(() => {
      const { channel, args } = question.kind === 'ahead' ? page.largeMessages.takeQuestion() : question;
      return this.needs.calls()?.sync(page, channel, args);
    });
  }

  /** The page holds the files; only the browser knows where they came from. */
  private async findPaths(page: FramePage, sender: PageDocument, id: number): Promise<void> {
    const paths = await page.pathsOfFiles(`${pageRuntime}.filesOf(${Number(id)})`).catch(error => {
      this.needs.log.warn('[shell] no paths for dropped files:', error);
      return [];
    });
    tellSender(page, sender, { kind: 'paths', id, paths });
  }

  private async answerOf(work: () => unknown): Promise<PageAnswer> {
    try {
      return { value: await work() };
    } catch (error) {
      return { error: toFailure(error) };
    }
  }

  private run(work: () => void): void {
    try {
      work();
    } catch (error) {
      this.needs.log.error('[shell] a handler failed:', error);
    }
  }

  private refuseQuestion(page: FramePage | undefined, question: PageQuestion): PageAnswer {
    this.refuse(page, question);
    return { error: { message: 'Refused' } };
  }

  private refuse(page: FramePage | undefined, call: { kind?: unknown; channel?: unknown } = {}): void {
    const sender = page ? page.url.replace(/[?#].*/, '') : 'a frame that is not ours';
    this.needs.log.warn('[shell] refused a call from', `${sender}:`, call.kind, call.channel);
  }
}

/** The next document in the frame numbers its calls anew, and would take this answer for that to one of its own. */
function tellSender(page: FramePage, sender: PageDocument, message: HostMessage): void {
  if (page.shows(sender)) page.tell(message);
}

/** What is nested too deep can't be sent; the page then hears of that. */
function sent<Result>(answer: PageAnswer, send: (answer: PageAnswer) => Result): Result {
  try {
    return send(answer);
  } catch (error) {
    return send({ error: toFailure(error) });
  }
}

function toFailure(error: unknown): PageFailure {
  if (!(error instanceof Error)) return { message: String(error) };
  const { message, code, values } = error as Error & Partial<PageFailure>;
  return { message, code, values };
}

function sendTo({ session, context }: PageDocument, url: string): void {
  const expression = `${pageRuntime}.goTo(${JSON.stringify(url)})`;
  void evaluate(session, expression, context).catch(() => {}); // it is gone already
}
