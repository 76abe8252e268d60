/*
 * Turns the engine's GET and POST orders into requests, sends them and reports how they ended. An
 * order becomes a SessionRequest with a time budget and enters the map of running requests; the
 * sender takes it from there, and head, pieces and end go through the handlers to the answer flow,
 * which can settle it. That map is the state the parts share: a callback for a request that is no
 * longer in it is dropped. Settling takes the request out and gives the engine one result; closing
 * takes it out silently.
 */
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
import type { ProxyClient } from './ProxyClient';
import { RequestSender } from './RequestSender';
import { recordGet } from './requestRecords';
import { type RequestOrder, type RequestResult, SessionRequest } from './SessionRequest';
import { TimeBudget } from './TimeBudget';

const log = createMainLogger('download-service');

const perfWindowMs = 10_000;
const postLimitSecs = 30;

interface SessionBridgeNeeds {
  engine: Pick<
    DownloadEngine,
    'sessionDataCb' | 'sessionProgressCb' | 'sessionResultCb' | 'sessionSetReadPause' | 'setProxy'
  >;
  proxyClient: ProxyClient;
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
  private readonly sender: RequestSender;
  private readonly flow: AnswerFlow;

  constructor(private readonly needs: SessionBridgeNeeds) {
    const { engine, proxyClient, monitor } = needs;
    const isCurrent = (request: SessionRequest) => this.isCurrent(request);
    this.firstBytes = new FirstBytes({ monitor, perf: this.perf });
    this.sender = new RequestSender({
      proxyClient,
      // Read at the time of the call, so a limit that is set later counts for requests sent from
      // then on.
      isPaced: () => this.limiter.limited,
      isCurrent,
      countFallback: () => this.perf.countFallback(),
    });
    this.flow = new AnswerFlow({
      engine,
      limiter: this.limiter,
      isCurrent,
      noteBytes: (count, task) => this.noteBytes(count, task),
      settle: (request, code, message, result) => this.settle(request, code, message, result),
    });
  }

  onGet({ requestId, url, header, timeoutSecs }: Parameters<SessionHooks['onGet']>[0]): void {
    const tasks = this.needs.downloadsAt(url);
    const latest = tasks.at(-1)?.createParams.downloadInfo;
    // Two records of 100 bytes under one path still give a size to check against; 100 and 200 give
    // none, since the answer could belong to either. With no record, or a size of 0, the size
    // stays unknown too.
    const isOneFile = tasks.every(task => task.createParams.downloadInfo.fileSize === latest?.fileSize);
    // With several downloads at the address nobody can tell which one has asked, so the bytes are
    // credited to none.
    const task = tasks.length === 1 ? tasks[0] : undefined;
    const { url: namedUrl, pinnedIp } = rewriteDirectIpUrl(url, latest?.downloadUrl);
    const order: RequestOrder = {
      requestId,
      method: 'GET',
      url: namedUrl,
      pinnedIp,
      headers: header,
      range: parseRequestRange(header),
      task,
      diagnostics: task?.httpDiagnostics,
      fileSize: isOneFile ? latest?.fileSize || undefined : undefined,
    };
    this.begin(order, timeoutSecs);
  }

  onPost({ requestId, url, header, data }: Parameters<SessionHooks['onPost']>[0]): void {
    const tasks = this.needs.downloadsAt(url);
    const task = tasks.length === 1 ? tasks[0] : undefined;
    // A POST has a fixed limit of 30 seconds, and neither a range nor a file size to check its
    // answer against.
    this.begin({ requestId, method: 'POST', url, headers: header, body: data, task }, postLimitSecs);
  }

  /** The engine hears no more of the request. */
  onClose(requestId: number): void {
    const request = this.inflight.get(requestId);
    // An id that isn't found was settled, closed or never begun; it doesn't count as a close.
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
    // A port of 8080.5 becomes 8080, and NaN becomes 0.
    this.needs.engine.setProxy(host, Math.trunc(port) || 0, username, password);
    this.needs.proxyClient.setProxy(host && port > 0 ? { host, port, username, password } : undefined);
    // The routes were found under the former proxy and may be wrong under the new one.
    this.sender.forgetRoutes();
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
    // Compared by identity, so a request that was ordered with another diagnostics object doesn't
    // count as pending here.
    const pending = [...this.inflight.values()].find(({ order }) => order.diagnostics === httpDiagnostics);
    const pendingGet = pending && {
      requestId: pending.order.requestId,
      route: pending.route,
      statusCode: pending.statusCode,
      received: pending.received,
    };
    log.info('[download-http]', { outcome, sdkCode: engineCode, ...httpDiagnostics, pendingGet });
  }

  /** Closes what is under way; the engine hears of none of it. */
  destroy(): void {
    // `onClose` deletes from the map during the loop; the iterator of a Map copes with that and
    // still visits the remaining ids.
    for (const requestId of this.inflight.keys()) this.onClose(requestId);
    this.sender.destroy();
  }

  private begin(order: RequestOrder, timeoutSecs: number): void {
    // 0 or less means no limit, and the infinite budget starts no timer; 30 becomes 30,000 ms.
    const budgetMs = timeoutSecs > 0 ? timeoutSecs * 1000 : Number.POSITIVE_INFINITY;
    const request = new SessionRequest(order, new TimeBudget(budgetMs, () => this.timeOut(request)));
    // Entered before sending, because the handlers ignore a request that isn't in the map. The
    // size noted next includes this one.
    this.inflight.set(order.requestId, request);
    this.perf.noteInflight(this.inflight.size);
    request.budget.run();
    void this.sender.send(request, this.handlersFor(request));
  }

  /** Deaf as soon as the request is settled. */
  private handlersFor(request: SessionRequest): Omit<GetHandlers, 'onFallback'> {
    const { flow } = this;
    return {
      onResponse: (status, length, headers, stream) => {
        if (!this.isCurrent(request)) return;
        // Stream and time are set before the flow gets the head, because it may settle the request
        // at once, and `settle` reads `headersAt` for the wait it logs.
        request.stream = stream;
        request.headersAt = Date.now();
        this.perf.record('headerWait', request.headersAt - request.startedAt);
        flow.onHead(request, status, length, headers);
      },
      onData: bytes => {
        if (this.isCurrent(request)) flow.onPiece(request, bytes);
      },
      onEnd: () => {
        if (this.isCurrent(request)) flow.onEnd(request);
      },
      onError: text => {
        if (this.isCurrent(request)) this.settle(request, -1, text, 'network_error');
      },
    };
  }

  private noteBytes(count: number, task: DownloadRecord | undefined): void {
    this.perf.addBytes(count);
    this.needs.monitor.addTransferPerfBytes('download', count);
    // The totals above count the bytes in any case. Speed and first bytes belong to one download,
    // so they are left out where none is certain.
    if (!task) return;
    this.needs.feedSpeed(task.fileId, count);
    this.firstBytes.noteBytes(task);
  }

  private timeOut(request: SessionRequest): void {
    if (!this.isCurrent(request)) return;
    const { order, route = 'pending' } = request;
    log.debug(`[download-session] timeout requestId=${order.requestId} route=${route}`);
    this.perf.countTimeout();
    this.settle(request, -1, 'timeout', 'timeout');
  }

  private settle(request: SessionRequest, code: number, message: string, result: RequestResult): void {
    const { order, route, received, startedAt, headersAt } = request;
    const { requestId, method, pinnedIp } = order;
    // Taken out first, so whatever the abort or the engine's callback sets off finds the request
    // no longer current, and no second result follows.
    this.end(request);
    // A request that ends before a way was chosen has no route to count.
    if (route) this.perf.countRequest(route);
    recordGet(request, result, message);
    if (code === 0 && method === 'GET') this.firstBytes.noteEnd(order);
    log.debug('[download-session]', method, 'done', {
      requestId,
      route,
      isPinned: pinnedIp !== undefined,
      code,
      received,
      wait: headersAt === undefined ? -1 : headersAt - startedAt,
      cost: Date.now() - startedAt,
    });
    // An error thrown by the engine stops here; otherwise it would reach the timer or stream
    // callback that led to this call, and the summary below would be skipped.
    try {
      this.needs.engine.sessionResultCb(requestId, code, message, Buffer.concat(request.chunks));
    } catch (error) {
      log.error(`[download-session] sessionResultCb failed requestId=${requestId}`, error);
    }
    this.flushPerf();
  }

  private end(request: SessionRequest): void {
    this.inflight.delete(request.order.requestId);
    request.budget.hold();
    request.pacing?.abort();
    request.abort?.();
  }

  private isCurrent(request: SessionRequest): boolean {
    // The id alone doesn't suffice: if the engine uses id 7 again, the map holds the new object,
    // and late pieces for the old one are dropped.
    return this.inflight.get(request.order.requestId) === request;
  }

  private flushPerf(): void {
    const line = this.perf.takeSummary();
    if (line) log.info(line);
  }
}
