import type { DownloadHttpDiagnostics, DownloadRecord } from '../download/DownloadRecord';
import type { AnswerFacts, parseRequestRange } from './answerFacts';
import type { Route } from './DownloadPerfWindow';
import type { HeldStream } from './HttpGets';
import type { TimeBudget } from './TimeBudget';

export type RequestResult = 'response_end' | 'network_error' | 'timeout' | 'invalid_response';

/** A request of the engine, from its order to its one result. */
export interface SessionRequest {
  requestId: number;
  method: 'GET' | 'POST';
  url: string;
  /** Where to connect to, when the engine has addressed a bare IP. */
  pinnedIp?: string;
  headers: Record<string, string>;
  body?: string;
  range: ReturnType<typeof parseRequestRange>;

  /** The download that it is for, as long as no other one shares its address. */
  task?: DownloadRecord;
  /** Of the task's start that has sent it. */
  diagnostics?: DownloadHttpDiagnostics;
  fileSize?: number;

  startedAt: number;
  headersAt?: number;
  budget: TimeBudget;
  /** Fires when it is settled: nothing more is wanted of it. */
  over: AbortController;
  route?: Route;
  fellBackToPageHost: boolean;

  /** 0 before the answer begins. */
  statusCode: number;
  facts?: AnswerFacts;
  expectedBytes?: number;
  maxBytes?: number;
  /** 0 while unknown. */
  total: number;
  received: number;
  /** Of a POST, whose answer the engine gets whole. */
  chunks: Uint8Array[];
  stream?: HeldStream;
  isHeld: boolean;
  /** While it was held. */
  hasEnded: boolean;
}
