import type { Stop } from '../../signal';
import type { Headers, SessionHook, ShellLog, WebAnswer, WebRequest } from '../../types';
import type { Session } from '../protocol';
import { wildcard } from './wildcard';

/** A request that is answered here and never reaches a network. */
export interface LocalRequest {
  url: string;
  method: string;
  postData?: string;
  frameId: string;
  session: Session;
}

export interface LocalAnswer {
  status: number;
  headers: Record<string, string>;
  body: string;
}

export interface HeaderEntry {
  name: string;
  value: string;
}

export interface PausedRequest {
  requestId: string;
  frameId: string;
  request: {
    url: string;
    urlFragment?: string;
    method: string;
    headers: Record<string, string>;
    postData?: string;
    postDataEntries?: { bytes?: string }[];
  };
  redirectedRequestId?: string;
  networkId?: string;
  responseErrorReason?: string;
  responseStatusCode?: number;
  responseHeaders?: HeaderEntry[];
}

interface InstalledHook {
  hook: SessionHook;
  matches: RegExp[];
}

/**
 * The one user of the Fetch domain of each page: the domain has one list of addresses a page, so everybody who
 * wants to see, change or answer requests stands in line here.
 */
export class FetchDispatcher {
  private readonly sessions = new Set<Session>();
  private readonly local = new Map<string, (request: LocalRequest) => Promise<LocalAnswer>>();
  private hooks: InstalledHook[] = [];

  constructor(private readonly log: ShellLog) {}

  async attach(session: Session): Promise<void> {
    this.sessions.add(session);
    session.detached.on(() => this.sessions.delete(session));
    session.on<PausedRequest>('Fetch.requestPaused', paused => void this.take(session, paused));
    await this.watch(session);
  }

  /** Answers every request whose address begins with `prefix`. */
  answerLocally(prefix: string, answer: (request: LocalRequest) => Promise<LocalAnswer>): Stop {
    this.local.set(prefix, answer);
    this.renew();
    return () => {
      if (this.local.delete(prefix)) this.renew();
    };
  }

  hook(hook: SessionHook): Stop {
    const installed = { hook, matches: hook.addresses.map(wildcard) };
    this.hooks = [...this.hooks, installed];
    this.renew();
    return () => {
      if (!this.hooks.includes(installed)) return;
      this.hooks = this.hooks.filter(other => other !== installed);
      this.renew();
    };
  }

  private renew(): void {
    for (const session of this.sessions) void this.watch(session);
  }

  private async watch(session: Session): Promise<void> {
    const patterns = [...this.local.keys()].map(prefix => ({ urlPattern: `${escaped(prefix)}*` }) as object);
    for (const { hook } of this.hooks) {
      for (const address of hook.addresses) {
        const urlPattern = escaped(address);
        if (hook.answer || hook.requestHeaders) patterns.push({ urlPattern, requestStage: 'Request' });
        if (hook.responseHeaders) patterns.push({ urlPattern, requestStage: 'Response' });
      }
    }
    // An empty list would stand for every address.
    const done = patterns.length ? session.send('Fetch.enable', { patterns }) : session.send('Fetch.disable');
    await done.catch(() => {}); // the page is gone
  }

  private async take(session: Session, paused: PausedRequest): Promise<void> {
    const { requestId } = paused;
    const { url } = paused.request;
    try {
      for (const [prefix, answer] of this.local) {
        if (!url.startsWith(prefix)) continue;
        await this.answerLocal(session, paused, answer);
        return;
      }
      const hooks = this.hooks.filter(({ matches }) => matches.some(pattern => pattern.test(url)));
      if (paused.responseStatusCode !== undefined) await this.passResponse(session, paused, hooks);
      else if (paused.responseErrorReason) await session.send('Fetch.continueRequest', { requestId });
      else await this.passRequest(session, paused, hooks);
    } catch {
      // The page went away while its request was waiting.
    }
  }

  private async answerLocal(
    session: Session,
    { requestId, frameId, request }: PausedRequest,
    answer: (request: LocalRequest) => Promise<LocalAnswer>,
  ): Promise<void> {
    const { url, method } = request;
    const local = { url, method, postData: textOf(request), frameId, session };
    const found = await this.ask(() => answer(local));
    if (found) await fulfill(session, requestId, { ...found, body: Buffer.from(found.body) });
    else await session.send('Fetch.failRequest', { requestId, errorReason: 'Failed' });
  }

  private async passRequest(session: Session, paused: PausedRequest, hooks: InstalledHook[]): Promise<void> {
    const { requestId } = paused;
    let request = webRequestOf(paused);
    let isChanged = false;
    for (const { hook } of hooks) {
      const answer = await this.ask(() => hook.answer?.(request));
      if (answer) return fulfill(session, requestId, answer);
      const headers = await this.ask(() => hook.requestHeaders?.(request));
      if (!headers) continue;
      request = { ...request, headers: { ...request.headers, ...headers } };
      isChanged = true;
    }
    await session.send('Fetch.continueRequest', {
      requestId,
      ...(isChanged && { headers: toEntries(request.headers) }),
    });
  }

  private async passResponse(session: Session, paused: PausedRequest, hooks: InstalledHook[]): Promise<void> {
    const { requestId, responseStatusCode: status = 0 } = paused;
    const request = webRequestOf(paused);
    let loading: Promise<Uint8Array> | undefined;
    const body = () => (loading ??= bodyOf(session, requestId));
    let headers = toHeaders(paused.responseHeaders ?? []);
    let isChanged = false;
    for (const { hook } of hooks) {
      const current = headers;
      const replaced = await this.ask(() =>
        hook.responseHeaders?.({ request, status, headers: current, body }),
      );
      if (!replaced) continue;
      headers = replaced;
      isChanged = true;
    }
    await session.send('Fetch.continueResponse', {
      requestId,
      ...(isChanged && { responseCode: status, responseHeaders: toEntries(headers) }),
    });
  }

  /** A listener that fails is passed over: the page still gets its answer. */
  private async ask<Answer>(question: () => Answer | Promise<Answer>): Promise<Answer | undefined> {
    try {
      return await question();
    } catch (error) {
      this.log.error('[Fetch] a listener failed:', error);
      return undefined;
    }
  }
}

const webRequestOf = ({ request }: PausedRequest): WebRequest => ({
  url: request.url,
  fragment: request.urlFragment ?? '',
  method: request.method,
  headers: lowerCased(request.headers),
});

function fulfill(session: Session, requestId: string, { status, headers, body }: WebAnswer): Promise<void> {
  return session.send('Fetch.fulfillRequest', {
    requestId,
    responseCode: status,
    responseHeaders: toEntries(headers),
    body: Buffer.from(body).toString('base64'),
  });
}

async function bodyOf(session: Session, requestId: string): Promise<Uint8Array> {
  const { body, base64Encoded } = await session.send<{ body: string; base64Encoded: boolean }>(
    'Fetch.getResponseBody',
    { requestId },
  );
  return Buffer.from(body, base64Encoded ? 'base64' : 'utf8');
}

function textOf({ postData, postDataEntries }: PausedRequest['request']): string | undefined {
  if (!postDataEntries?.length) return postData;
  return Buffer.concat(postDataEntries.map(({ bytes = '' }) => Buffer.from(bytes, 'base64'))).toString(
    'utf8',
  );
}

export function lowerCased(headers: Record<string, string>): Headers {
  return Object.fromEntries(Object.entries(headers).map(([name, value]) => [name.toLowerCase(), value]));
}

/** A header that came several times, as Set-Cookie does, is one text of several lines. */
function toHeaders(entries: HeaderEntry[]): Headers {
  const headers: Headers = {};
  for (const { name, value } of entries) {
    const key = name.toLowerCase();
    headers[key] = key in headers ? `${headers[key]}\n${value}` : value;
  }
  return headers;
}

export function toEntries(headers: Headers): HeaderEntry[] {
  return Object.entries(headers).flatMap(([name, values]) =>
    values.split('\n').map(value => ({ name, value })),
  );
}

/** "?" and "\" mean something to the browser, but are plain letters of an address here. */
function escaped(pattern: string): string {
  return pattern.replace(/[?\\]/g, '\\$&');
}
