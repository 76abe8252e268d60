import { DomainError } from '../../../common/DomainError';
import type { FailureReason, HostFailureCode } from '../../../common/hostFailure';
import { inWords } from './messageOf';
import { mapServerError, serverErrorTable } from './serverErrors';

export class ApiError extends DomainError {
  override name = 'ApiError';
  readonly status: number;
  readonly url: string;
  readonly traceId?: string;

  /** `status` is 0 when there was no HTTP answer. */
  constructor(fields: { status: number; url: string; message?: string; cause?: unknown; traceId?: string }) {
    const { status, url, message, cause, traceId } = fields;
    super({
      code: `api/http_${status}`,
      ...(message === undefined ? inWords(failureOf(status)) : { message }),
      cause,
      recoverable: status >= 500,
    });
    this.status = status;
    this.url = url;
    this.traceId = traceId;
  }
}

/** People can't do anything with an address or a number; the host's log has both. */
function failureOf(status: number): HostFailureCode {
  if (status === 0) return 'network/failed';
  return status >= 500 ? 'service/busy' : 'service/failed';
}

export interface RequestProtocolFields {
  ret: number;
  /** The service's own words; shown only for codes that the table doesn't know. */
  retmsg?: unknown;
  protocol: string;
  cmdName: string;
  cmd: number;
  traceId?: string;
  httpStatus?: number;
}

/** The service answered, but with a return code other than 0. */
export class RequestProtocolError extends DomainError {
  override name = 'RequestProtocolError';
  readonly ret: number;
  readonly protocol: string;
  readonly cmdName: string;
  readonly cmd: number;
  readonly level: 'warning' | 'error';
  readonly traceId?: string;
  readonly httpStatus?: number;

  constructor({ ret, retmsg, protocol, cmdName, cmd, traceId, httpStatus }: RequestProtocolFields) {
    const { message, level } = mapServerError(ret, retmsg);
    const failure: FailureReason | undefined = serverErrorTable[ret] && {
      code: 'service/refused',
      values: { ret },
    };
    super({ code: 'request/protocol_error', message, failure, recoverable: level === 'warning' });
    this.ret = ret;
    this.protocol = protocol;
    this.cmdName = cmdName;
    this.cmd = cmd;
    this.level = level;
    this.traceId = traceId;
    this.httpStatus = httpStatus;
  }
}

export class RateLimitError extends RequestProtocolError {
  override name = 'RateLimitError';
}

export class NetworkOfflineError extends DomainError {
  override name = 'NetworkOfflineError';

  constructor() {
    super({ code: 'NETWORK_OFFLINE', ...inWords('network/offline') });
  }
}
