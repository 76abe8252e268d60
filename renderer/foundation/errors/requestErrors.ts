import { DomainError } from '../../../common/DomainError';
import { translate } from '../i18n/i18n';
import { mapServerError } from './serverErrors';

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
      message: message ?? plainWords(status),
      cause,
      recoverable: status >= 500,
    });
    this.status = status;
    this.url = url;
    this.traceId = traceId;
  }
}

/** People can't do anything with an address or a number; the host's log has both. */
function plainWords(status: number): string {
  if (status === 0) return translate('网络异常，请稍后重试');
  return status >= 500 ? translate('服务器繁忙，请稍后重试') : translate('服务请求失败，请稍后重试');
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
    super({ code: 'request/protocol_error', message, recoverable: level === 'warning' });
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
    super({ code: 'NETWORK_OFFLINE', message: translate('网络不可用，请检查网络连接') });
  }
}
