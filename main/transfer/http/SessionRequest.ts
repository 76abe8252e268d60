import type { DownloadHttpDiagnostics, DownloadRecord } from '../download/DownloadRecord';
import type { AnswerFacts, parseRequestRange } from './answerFacts';
import type { Route } from './DownloadPerfWindow';
import type { HeldStream } from './HttpGets';
import type { TimeBudget } from './TimeBudget';

export type RequestResult = 'response_end' | 'network_error' | 'timeout' | 'invalid_response';

/** What the engine wants, and what the host knows about it. */
export interface RequestOrder {
  requestId: number;
  method: 'GET' | 'POST';
  url: string;
  /** Where to connect to, when the engine has addressed a bare IP. */
  pinnedIp?: string;
  headers: Record<string, string>;
  body?: string;
  range?: ReturnType<typeof parseRequestRange>;
  /** The download that it is for, as long as no other one shares its address. */
  task?: DownloadRecord;
  /** Of the task's start that has sent it. */
  diagnostics?: DownloadHttpDiagnostics;
  fileSize?: number;
}

/** A request of the engine, from its order to its one result. */
export class SessionRequest {
  readonly startedAt = Date.now();
  headersAt: number | undefined;
  route: Route | undefined;
  fellBackToPageHost = false;
  /** Ends what is under way for it. */
  abort: (() => void) | undefined;
  /** Ends the wait for the speed limit. */
  pacing: AbortController | undefined;

  /** 0 before the answer begins. */
  statusCode = 0;
  facts: AnswerFacts | undefined;
  expectedBytes: number | undefined;
  maxBytes: number | undefined;
  /** 0 while unknown. */
  total = 0;
  received = 0;
  /** Of a POST, whose answer the engine gets whole. */
  readonly chunks: Uint8Array[] = [];
  stream: HeldStream | undefined;
  isHeld = false;
  /** While it was held. */
  hasEnded = false;

  constructor(
    readonly order: RequestOrder,
    readonly budget: TimeBudget,
  ) {}
}
