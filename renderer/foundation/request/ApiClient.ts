import { channels } from '../../../bridge/channels';
import type { WebRequest } from '../../../common/networkRecords';
import { createServiceToken } from '../container/ServiceContainer';
import { ApiError, SessionExpiredError } from '../errors';
import { translate } from '../i18n/i18n';
import { getPlatform } from '../platform/registry';
import { exchangeInPage } from './exchange';
import { getRequestEnv } from './requestEnv';

export interface RestCall extends WebRequest {
  /** Below the service's address, unless it begins with "http". */
  url: string;
  /** Further attempts when no answer comes: 2 for reading, else none. */
  retry?: number;
  /** To a service with which the session has nothing to do: its 401 doesn't end it. */
  isForeign?: boolean;
  /** Has an effect only where the page itself sends. */
  signal?: AbortSignal;
}

export interface ApiReply {
  data: unknown;
  status: number;
  headers: Record<string, string>;
  traceId?: string;
}

export interface ApiClientOptions {
  baseURL: string;
  onSessionExpired?(): void;
}

export const apiClientToken = createServiceToken<ApiClient>('ApiClient');

export const createApiClient = (options: ApiClientOptions) => new ApiClient(options);

/** One HTTP exchange with the service. On the desktop the host sends it, with the account's cookies. */
export class ApiClient {
  private readonly baseURL: string;
  private serviceAheadMs = 0;

  constructor(private readonly options: ApiClientOptions) {
    this.baseURL = options.baseURL.replace(/\/+$/, '');
  }

  async request(call: RestCall): Promise<ApiReply> {
    const { method = 'GET' } = call;
    const retries = call.retry ?? (method === 'GET' || method === 'HEAD' ? 2 : 0);
    for (let attempt = 0; ; attempt++) {
      try {
        return await this.exchange({ ...call, method });
      } catch (error) {
        // Whatever was answered stays answered; only silence is worth another try.
        if (error instanceof SessionExpiredError || error instanceof ApiError) throw error;
        if (attempt < retries) continue;
        throw new ApiError({ status: 0, url: call.url, cause: error });
      }
    }
  }

  /** The service's time, by its last answer: never ahead of it, and a second behind at most. */
  serviceNow(): number {
    return Date.now() + this.serviceAheadMs;
  }

  private async exchange({ retry, signal, isForeign, ...call }: RestCall): Promise<ApiReply> {
    const url = /^http/i.test(call.url) ? call.url : this.baseURL + call.url;
    const request = { timeoutMs: 15_000, ...call, url, headers: withRouting(call.headers) };
    const { runtime, ipc } = getPlatform();
    const answer = runtime.is('desktop')
      ? await ipc.invoke(channels.network.request, request)
      : await exchangeInPage(request, signal);

    const status = answer?.status;
    if (typeof status !== 'number') {
      const message = translate('IPC 通道 "{{IPC_NET_CHANNEL}}" 未返回有效响应，请确认主进程已重启', {
        IPC_NET_CHANNEL: channels.network.request,
      });
      throw new ApiError({ status: 0, url, message });
    }
    if (status === 401 && !isForeign) {
      this.options.onSessionExpired?.();
      throw new SessionExpiredError();
    }
    const told = Date.parse(answer.headers.date ?? '');
    if (told && !isForeign) this.serviceAheadMs = told - Date.now();
    const traceId = cleanTraceId(answer.headers['x-trace-id']);
    if (status < 200 || status > 299) throw new ApiError({ status, url, traceId });
    return { data: answer.body, status, headers: answer.headers, traceId };
  }
}

function withRouting(own: Record<string, string> = {}): Record<string, string> {
  const headers: Record<string, string> = { 'Content-Type': 'application/json', ...own };
  const { envName } = getRequestEnv();
  if (envName) {
    const name = Object.keys(headers).find(header => header.toLowerCase() === 'cookie') ?? 'Cookie';
    headers[name] = [headers[name], `env_name=${envName}`].filter(Boolean).join('; ');
  }
  return headers;
}

/** It ends up in logs and reports, so nothing but an id gets through. */
const cleanTraceId = (header = '') => header.replace(/[^\w.:-]/g, '').slice(0, 64) || undefined;
