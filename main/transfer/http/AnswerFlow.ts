import type { IncomingHttpHeaders } from 'node:http';
import type { DownloadEngine } from '../../../engine';
import { createMainLogger } from '../../log/logger';
import type { DownloadRecord } from '../download/DownloadRecord';
import { responseFactsOf, strongEtagOf } from './answerFacts';
import type { ByteRateLimiter } from './ByteRateLimiter';
import { checkRangeResponse } from './checkRangeResponse';
import type { RequestResult, SessionRequest } from './SessionRequest';

const log = createMainLogger('download-service');

const readPauseMs = 30_000;
const readPauseRenewalMs = 15_000;

interface Needs {
  engine: Pick<DownloadEngine, 'sessionDataCb' | 'sessionProgressCb' | 'sessionSetReadPause'>;
  limiter: ByteRateLimiter;
  isCurrent(request: SessionRequest): boolean;
  noteBytes(count: number, task: DownloadRecord | undefined): void;
  settle(request: SessionRequest, code: number, message: string, result: RequestResult): void;
}

/** Checks each answer against its request, and hands its body on no faster than the engine and the user want it. */
export class AnswerFlow {
  constructor(private readonly needs: Needs) {}

  onHead(request: SessionRequest, status: number, length: number, headers: IncomingHttpHeaders): void {
    request.statusCode = status;
    request.total = length;
    const { method, range, fileSize, task, diagnostics } = request.order;
    if (method === 'POST') return;
    request.facts = responseFactsOf(headers);
    const verdict = checkRangeResponse(status, range, request.facts, fileSize);
    if ('issue' in verdict) this.reject(request, verdict.issue);
    // What a server says about a failure is no part of a file.
    else if (status >= 400) this.onEnd(request);
    else {
      request.expectedBytes = verdict.expectedBytes;
      request.maxBytes = verdict.maxBytes;
      request.total = verdict.expectedBytes ?? length;
      if (task && task.httpDiagnostics === diagnostics) task.responseEtag ??= strongEtagOf(headers.etag);
    }
  }

  onPiece(request: SessionRequest, bytes: Uint8Array): void {
    const most = request.expectedBytes ?? request.maxBytes ?? Number.POSITIVE_INFINITY;
    if (request.received + bytes.length > most) {
      this.reject(request, 'long_body');
      return;
    }
    const isPaced = this.needs.limiter.limited && request.order.method === 'GET';
    const handedOn = isPaced ? this.handOnPaced(request, bytes) : this.handOn(request, bytes);
    if (handedOn) void this.holdUntil(request, handedOn);
  }

  onEnd(request: SessionRequest): void {
    const { statusCode, received, expectedBytes = 0, isHeld } = request;
    if (isHeld) request.hasEnded = true;
    else if (statusCode >= 400) this.needs.settle(request, statusCode, `HTTP ${statusCode}`, 'response_end');
    else if (received < expectedBytes) this.reject(request, 'short_body');
    else this.needs.settle(request, 0, '', 'response_end');
  }

  private reject(request: SessionRequest, issue: string): void {
    this.needs.settle(request, -1, issue, 'invalid_response');
  }

  /** The server sends no more until the piece has found its place. */
  private async holdUntil(request: SessionRequest, handedOn: Promise<void>): Promise<void> {
    request.isHeld = true;
    request.stream?.pause();
    request.budget.hold();
    try {
      await handedOn;
    } catch (error) {
      log.error(`[download-session] dataCb failed requestId=${request.order.requestId}`, error);
      if (this.needs.isCurrent(request))
        this.needs.settle(request, -1, 'download body read failed', 'network_error');
    }
    if (!this.needs.isCurrent(request)) return;
    request.isHeld = false;
    if (request.hasEnded) this.onEnd(request);
    else {
      request.budget.run();
      request.stream?.resume();
    }
  }

  private async handOnPaced(request: SessionRequest, piece: Uint8Array): Promise<void> {
    const { engine, limiter } = this.needs;
    const { requestId } = request.order;
    const pacing = new AbortController();
    request.pacing = pacing;
    const tellPause = () => engine.sessionSetReadPause(requestId, readPauseMs);
    tellPause();
    const renewal = setInterval(tellPause, readPauseRenewalMs).unref();
    try {
      for (let from = 0; from < piece.length; ) {
        const granted = await limiter.take(piece.length - from, pacing.signal);
        if (!granted) return;
        await this.handOn(request, piece.subarray(from, from + granted));
        from += granted;
      }
      if (this.needs.isCurrent(request)) engine.sessionSetReadPause(requestId, 0);
    } finally {
      clearInterval(renewal);
    }
  }

  /** Answers a promise while the engine has more than it can write. */
  private handOn(request: SessionRequest, bytes: Uint8Array): Promise<void> | undefined {
    const { engine, noteBytes } = this.needs;
    const { requestId, method, task } = request.order;
    request.received += bytes.length;
    noteBytes(bytes.length, task);
    try {
      if (method === 'POST') request.chunks.push(bytes);
      const written = method === 'GET' ? engine.sessionDataCb(requestId, bytes) : undefined;
      engine.sessionProgressCb(requestId, request.received, request.total);
      return written ?? undefined;
    } catch (error) {
      log.error(`[download-session] dataCb failed requestId=${requestId}`, error);
      return undefined;
    }
  }
}
