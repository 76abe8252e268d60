import {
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
import type { FetchDispatcher, LocalAnswer, LocalRequest } from './fetch';
import type { Frames } from './frames';
import { within } from './limit';
import type { FramePage } from './page';
import { readMessage, readQuestion } from './readMessage';

/** Calls overtaken by a read arrive within 5 ms; a page must not stand still for one that never comes. */
const overtakenLimitMs = 2000;

/**
 * Hears everything that pages tell and ask. A page can send whatever it likes: the host's handlers get only what
 * comes from a frame that the host made, while it shows one of the application's own documents.
 */
export class PageDesk {
  readonly keyPressed = new Signal<[key: KeyPress]>();
  /** Of any frame: the window knows its own. */
  readonly resized = new Signal<[frameId: string, size: Size]>();
  constructor(
    private readonly needs: {
      frames: Frames;
      fetch: FetchDispatcher;
      /** Address of the application's pages. */
      pagesFolder: string;
      /** The host's handlers, once there are any. */
      calls(): PageCalls | undefined;
      log: ShellLog;
    },
  ) {
    needs.frames.told.on((text, frameId) => this.take(text, frameId));
    needs.fetch.answerLocally(questionAddress, request => this.answer(request));
  }

  private take(text: string, frameId: string): void {
    const page = this.needs.frames.pageOf(frameId);
    const envelope = readMessage(text);
    if (!envelope) {
      this.refuse(page);
      return;
    }
    const { document, number, message } = envelope;
    if (!this.takeWish(message, frameId)) this.takeCall(message, page);
    page?.callOrder.take(document, number);
  }

  /** What every document may tell, also one in a frame that a page made itself. */
  private takeWish(message: PageMessage, frameId: string): boolean {
    const page = this.needs.frames.pageAround(frameId);
    switch (message.kind) {
      case 'started':
        return true;
      case 'resized':
        this.resized.emit(frameId, message.size);
        return true;
      case 'key':
        page?.keyDown.emit(message.key);
        this.keyPressed.emit(message.key);
        return true;
      case 'window':
        page?.windowWanted.emit(message.url);
        return true;
      case 'navigation':
        if (page !== this.needs.frames.pageOf(frameId)) page?.loadInside(frameId, message.url);
        else if (page?.mayNavigate(message.url)) page.load(message.url);
        return true;
      default:
        return false;
    }
  }

  private takeCall(message: PageMessage, page: FramePage | undefined): void {
    if (!page || !this.isTrusted(page)) this.refuse(page, message);
    else if (message.kind === 'send')
      this.run(() => this.needs.calls()?.send(page, message.channel, message.args));
    else if (message.kind === 'request') void this.request(page, message);
    else if (message.kind === 'files') void this.findPaths(page, message.id);
  }

  private async request(
    page: FramePage,
    { id, channel, args }: PageMessage & { kind: 'request' },
  ): Promise<void> {
    const answer = await this.answerOf(() => this.needs.calls()?.request(page, channel, args));
    page.tell({ kind: 'answer', id, answer });
  }

  private async answer({ postData, frameId }: LocalRequest): Promise<LocalAnswer> {
    const headers = { 'access-control-allow-origin': '*', 'content-type': 'application/json' };
    const page = this.needs.frames.pageOf(frameId);
    const envelope = readQuestion(postData ?? '');
    if (!envelope) {
      this.refuse(page);
      return { status: 403, headers, body: '{"error":{"message":"Refused"}}' };
    }
    const answer = await this.answerQuestion(page, envelope);
    return { status: 200, headers, body: JSON.stringify(answer) };
  }

  private async answerQuestion(
    page: FramePage | undefined,
    envelope: PageQuestionEnvelope,
  ): Promise<PageAnswer> {
    const { document, after, question } = envelope;
    // Frames inside a page are the page's own affair.
    if (!page) return question.kind === 'navigation' ? { value: true } : this.refuseQuestion(page, question);
    await within(page.callOrder.reached(document, after), overtakenLimitMs, 'Calls of a page').catch(error =>
      this.needs.log.warn('[shell]', error),
    );
    if (question.kind === 'navigation') return { value: page.mayNavigate(question.url) };
    if (!this.isTrusted(page)) return this.refuseQuestion(page, question);
    return this.answerOf(() => this.needs.calls()?.sync(page, question.channel, question.args));
  }

  /** The page holds the files; only the browser knows where they came from. */
  private async findPaths(page: FramePage, id: number): Promise<void> {
    const paths = await page.pathsOfFiles(`${pageRuntime}.filesOf(${Number(id)})`).catch(error => {
      this.needs.log.warn('[shell] no paths for dropped files:', error);
      return [];
    });
    page.tell({ kind: 'paths', id, paths });
  }

  private isTrusted(page: FramePage): boolean {
    return page.content === 'own' && page.url.startsWith(this.needs.pagesFolder);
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

function toFailure(error: unknown): PageFailure {
  if (!(error instanceof Error)) return { message: String(error) };
  const { message, code, values } = error as Error & Partial<PageFailure>;
  return { message, code, values };
}
