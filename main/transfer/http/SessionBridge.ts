import type { DownloadEngine, SessionHooks } from '../../../engine';
import { createMainLogger } from '../../log/logger';
import type { Monitor } from '../../monitor/Monitor';
import type { DownloadRecord } from '../download/DownloadRecord';
import { AnswerFlow } from './AnswerFlow';
import { parseRequestRange } from './answerFacts';
import { ByteRateLimiter } from './ByteRateLimiter';
import { DownloadPerfWindow } from './DownloadPerfWindow';
import { rewriteDirectIpUrl } from './directIp';
import { FirstBytes } from './FirstBytes';
import type { GetHandlers } from './HttpGets';
import { KeepAliveGetClient } from './KeepAliveGetClient';
import { recordGet } from './requestRecords';
import type { RequestResult, SessionRequest } from './SessionRequest';
import { SessionRoutes } from './SessionRoutes';
import { TimeBudget } from './TimeBudget';
import type { TransferSession } from './TransferSession';

const log = createMainLogger('download-service');

const perfWindowMs = 10_000;
const postLimitSecs = 30;

interface SessionBridgeNeeds {
  engine: Pick<
    DownloadEngine,
    'sessionDataCb' | 'sessionProgressCb' | 'sessionResultCb' | 'sessionSetReadPause' | 'setProxy'
  >;
  session: TransferSession;
  monitor: Monitor;
  /** The downloads whose link has the path of this address, the latest last. */
  downloadsAt(url: string): DownloadRecord[];
  feedSpeed(fileId: string, bytes: number): void;
}

/** Sends the engine's requests, and lets it have only answers that fit them. */
export class SessionBridge implements SessionHooks {
  private readonly inflight = new Map<number, SessionRequest>();
  private readonly limiter = new ByteRateLimiter();
  private readonly perf = new DownloadPerfWindow(perfWindowMs);
  private readonly firstBytes: FirstBytes;
  private readonly flow: AnswerFlow;
  private readonly routes: SessionRoutes;
  /** None while every request takes the session's way. */
  private readonly keepAlive: KeepAliveGetClient | undefined;

  constructor(private readonly needs: SessionBridgeNeeds) {
    const { engine, session, monitor } = needs;
    this.firstBytes = new FirstBytes({ monitor, perf: this.perf });
    this.flow = new AnswerFlow({
      engine,
      limiter: this.limiter,
      isCurrent: request => this.isCurrent(request),
      noteBytes: (count, task) => this.noteBytes(count, task),
      settle: (...end) => this.settle(...end),
    });
    this.routes = new SessionRoutes(url => session.resolveProxy(url));
    const isForced = process.env.VD_DOWNLOAD_SESSION_TRANSPORT === 'chromium';
    if (!isForced)
      this.keepAlive = new KeepAliveGetClient({
        userAgent: session.userAgent,
        isPaced: () => this.limiter.limited,
      });
    log.info(
      `[download] session transport: GET=${isForced ? 'pagehost (forced)' : 'keepalive'} POST=pagehost`,
    );
  }

  onGet({ requestId, url, header, timeoutSecs }: Parameters<SessionHooks['onGet']>[0]): void {
    const tasks = this.needs.downloadsAt(url);
    const latest = tasks.at(-1);
    const sizes = new Set(tasks.map(task => task.createParams.downloadInfo.fileSize));
    const [size = 0] = sizes;
    const task = tasks.length === 1 ? latest : undefined;
    const request = this.begin({
      requestId,
      method: 'GET',
      ...rewriteDirectIpUrl(url, latest?.createParams.downloadInfo.downloadUrl),
      headers: header,
      range: parseRequestRange(header),
      task,
      diagnostics: task?.httpDiagnostics,
      fileSize: sizes.size === 1 && size > 0 ? size : undefined,
      timeoutSecs,
    });
    if (request.diagnostics) task?.watchdog?.markStarted();
    void this.sendGet(request);
  }

  onPost({ requestId, url, header, data }: Parameters<SessionHooks['onPost']>[0]): void {
    const tasks = this.needs.downloadsAt(url);
    const request = this.begin({
      requestId,
      method: 'POST',
      url,
      headers: header,
      body: data,
      range: undefined,
      task: tasks.length === 1 ? tasks[0] : undefined,
      timeoutSecs: postLimitSecs,
    });
    void this.sendViaPageHost(request);
  }

  /** The engine hears no more of the request. */
  onClose(requestId: number): void {
    const request = this.inflight.get(requestId);
    if (!request) return;
    this.perf.countClose();
    this.end(request);
  }

  /** In bytes per second, of all downloads together; 0 for none. */
  setSpeedLimit(bytesPerSecond: number): void {
    this.limiter.setRate(bytesPerSecond);
  }

  get isLimited(): boolean {
    return this.limiter.limited;
  }

  /** Without host or port the system's proxy counts. */
  setProxy(proxy: { proxyUrl: string; proxyPort: number; proxyUser: string; proxyPassword: string }): void {
    const { proxyUrl: host, proxyPort: port, proxyUser: username, proxyPassword: password } = proxy;
    log.debug(`[download] setProxy host=${host}`);
    this.needs.engine.setProxy(host, Math.trunc(port) || 0, username, password);
    this.needs.session.setProxy(host && port > 0 ? { host, port, username, password } : undefined);
    this.routes.forget();
  }

  /** So long the engine has taken to create a task. */
  noteCreation(milliseconds: number): void {
    this.perf.record('create', milliseconds);
    this.flushPerf();
  }

  /** The engine has finished the download. */
  noteFinish(record: DownloadRecord): void {
    this.firstBytes.noteFinish(record);
  }

  /** How the requests of the running start went. */
  logRequests(record: DownloadRecord, outcome: 'sdk_finish' | 'watchdog', engineCode?: number): void {
    const { httpDiagnostics } = record;
    if (!httpDiagnostics) return;
    const pending = [...this.inflight.values()].find(({ diagnostics }) => diagnostics === httpDiagnostics);
    const pendingGet = pending && {
      requestId: pending.requestId,
      route: pending.route,
      statusCode: pending.statusCode,
      received: pending.received,
    };
    log.info('[download-http]', { outcome, sdkCode: engineCode, ...httpDiagnostics, pendingGet });
  }

  /** Closes what is under way; the engine hears of none of it. */
  destroy(): void {
    for (const requestId of this.inflight.keys()) this.onClose(requestId);
    this.keepAlive?.destroy();
  }

  private begin({
    timeoutSecs,
    ...order
  }: Pick<
    SessionRequest,
    | 'requestId'
    | 'method'
    | 'url'
    | 'pinnedIp'
    | 'headers'
    | 'body'
    | 'range'
    | 'task'
    | 'diagnostics'
    | 'fileSize'
  > & { timeoutSecs: number }): SessionRequest {
    const budgetMs = timeoutSecs > 0 ? timeoutSecs * 1000 : Number.POSITIVE_INFINITY;
    const request: SessionRequest = {
      ...order,
      startedAt: Date.now(),
      budget: new TimeBudget(budgetMs, () => this.timeOut(request)),
      over: new AbortController(),
      fellBackToPageHost: false,
      statusCode: 0,
      total: 0,
      received: 0,
      chunks: [],
      isHeld: false,
      hasEnded: false,
    };
    this.inflight.set(request.requestId, request);
    this.perf.noteInflight(this.inflight.size);
    request.budget.run();
    return request;
  }

  private async sendGet(request: SessionRequest): Promise<void> {
    const route = this.keepAlive ? await this.routes.routeOf(request.url) : 'pagehost';
    if (!this.isCurrent(request)) return;
    if (route === 'keepalive') this.sendViaKeepAlive(request, this.keepAlive!);
    else await this.sendViaPageHost(request);
  }

  private sendViaKeepAlive(request: SessionRequest, client: KeepAliveGetClient): void {
    const { url, headers, pinnedIp, task } = request;
    request.route = 'keepalive';
    if (pinnedIp && task) task.lastDownloadIp = pinnedIp;
    const abort = client.get(
      { url, headers, pinnedIp, bytes: bytesAskedFor(request) },
      {
        ...this.handlersFor(request),
        onFallback: (reason, isSticky) => {
          if (!this.isCurrent(request)) return;
          log.debug(`[download-session] fallback requestId=${request.requestId}: ${reason}`);
          request.fellBackToPageHost = true;
          this.perf.countFallback();
          if (isSticky) this.routes.keepToPageHost(url);
          void this.sendViaPageHost(request);
        },
      },
    );
    request.over.signal.addEventListener('abort', abort);
  }

  private async sendViaPageHost(request: SessionRequest): Promise<void> {
    const { method, url, headers, body, over } = request;
    const handlers = this.handlersFor(request);
    request.route = 'pagehost';
    try {
      const answer = await this.needs.session.request({ method, url, headers, body, signal: over.signal });
      answer.body.on('data', handlers.onData);
      answer.body.once('end', handlers.onEnd);
      answer.body.once('error', error => handlers.onError(error.message));
      const length = Number(answer.headers['content-length']) || 0;
      handlers.onResponse(answer.status, length, answer.headers, answer.body);
    } catch (error) {
      handlers.onError((error as Error).message);
    }
  }

  /** Deaf as soon as the request is settled. */
  private handlersFor(request: SessionRequest): Omit<GetHandlers, 'onFallback'> {
    const { flow } = this;
    const whileCurrent =
      <Args extends unknown[]>(hear: (...args: Args) => void) =>
      (...args: Args) => {
        if (this.isCurrent(request)) hear(...args);
      };
    return {
      onResponse: whileCurrent((status, length, headers, stream) => {
        request.stream = stream;
        request.headersAt = Date.now();
        this.perf.record('headerWait', request.headersAt - request.startedAt);
        flow.onHead(request, status, length, headers);
      }),
      onData: whileCurrent(bytes => flow.onPiece(request, bytes)),
      onEnd: whileCurrent(() => flow.onEnd(request)),
      onError: whileCurrent(text => this.settle(request, -1, text, 'network_error')),
    };
  }

  private noteBytes(count: number, task: DownloadRecord | undefined): void {
    this.perf.addBytes(count);
    if (!task) return;
    this.needs.feedSpeed(task.fileId, count);
    this.firstBytes.noteBytes(task);
  }

  private timeOut(request: SessionRequest): void {
    if (!this.isCurrent(request)) return;
    const { requestId, route = 'pending' } = request;
    log.debug(`[download-session] timeout requestId=${requestId} route=${route}`);
    this.perf.countTimeout();
    this.settle(request, -1, 'timeout', 'timeout');
  }

  private settle(request: SessionRequest, code: number, message: string, result: RequestResult): void {
    const { requestId, method, route, pinnedIp, received, startedAt, headersAt } = request;
    this.end(request);
    if (route) this.perf.countRequest(route);
    recordGet(request, result, message);
    if (code === 0 && method === 'GET') this.firstBytes.noteEnd(request);
    const wait = headersAt === undefined ? -1 : headersAt - startedAt;
    log.debug('[download-session]', method, 'done', {
      requestId,
      route,
      isPinned: pinnedIp !== undefined,
      code,
      received,
      wait,
      cost: Date.now() - startedAt,
    });
    try {
      this.needs.engine.sessionResultCb(requestId, code, message, Buffer.concat(request.chunks));
    } catch (error) {
      log.error(`[download-session] sessionResultCb failed requestId=${requestId}`, error);
    }
    this.flushPerf();
  }

  private end(request: SessionRequest): void {
    this.inflight.delete(request.requestId);
    request.budget.hold();
    request.over.abort();
  }

  private isCurrent(request: SessionRequest): boolean {
    return this.inflight.get(request.requestId) === request;
  }

  private flushPerf(): void {
    const line = this.perf.takeSummary();
    if (line) log.info(line);
  }
}

/** 0 while unknown. */
function bytesAskedFor({ range, fileSize = 0 }: SessionRequest): number {
  if (range === undefined || range === 'unparsed') return fileSize;
  return (range.end === undefined ? fileSize : range.end + 1) - range.start;
}
