import type { Command, Loose } from '../../../common/wire/command';
import { commandPath, makeRequest, readAnswer } from '../../../common/wire/envelope';
import { createServiceToken } from '../container/ServiceContainer';
import { RateLimitError, RequestProtocolError, SessionExpiredError } from '../errors';
import { translate } from '../i18n/i18n';
import { createLogger } from '../log';
import type { ApiClient, RestCall } from './ApiClient';
import { computeGtk } from './gtk';
import { getRequestEnv } from './requestEnv';

/** A command of the web API with its request, such as `{ ...harbelPwd.PwdVerify, data }`. */
export interface WebappCall<Request extends object = object, Answer extends object = object>
  extends Command<Request, Answer> {
  language?: string;
  /** Replaces fields of the command's header, such as `appid`. */
  msgHead?: Record<string, unknown>;
  extReqHead?: Record<string, unknown>;
  data?: NoInfer<Request>;
  /** For what travels longer than usual commands do. */
  timeoutMs?: number;
}

const log = createLogger('RequestService');

export interface RequestServiceOptions {
  apiClient: ApiClient;
  getUid?(): Promise<string | undefined>;
  onSessionExpired?(): void;
  defaultAppId?: number;
}

/** Return codes that end the session. */
const sessionExpiredRetCodes: readonly number[] = [
  -3000, 1024, 10000, 190050, 190051, 4000, 190011, 190061, 190062, 190063, 190065, 20410, 20418,
];
const rateLimitRetCodes: readonly number[] = [190054];

export const requestServiceToken = createServiceToken<RequestService>('RequestService');

export const createRequestService = (options: RequestServiceOptions) => new RequestService(options);

/** The web API as pages call it; what the service refuses becomes an error that can be shown. */
export class RequestService {
  constructor(private readonly options: RequestServiceOptions) {}

  /** Answers the command's own reply. What is there is of the kind that its type says. */
  async webapp<Answer extends object, Request extends object = object>(
    call: WebappCall<Request, Answer>,
  ): Promise<Loose<Answer>> {
    const { apiClient, getUid, defaultAppId = 30151 } = this.options;
    const {
      protocol,
      name,
      cmd,
      language,
      msgHead,
      extReqHead,
      data = {},
      timeoutMs,
      isChange,
      isOnce,
    } = call;
    const uid = (await getUid?.()) ?? '';
    const { envId } = getRequestEnv();
    const header = {
      cmd,
      uin: uid,
      appid: defaultAppId,
      ...(envId && { env_id: envId }),
      ...msgHead,
      ...(language && { language }),
    };
    const reply = await apiClient.request({
      method: 'POST',
      url: `${commandPath(protocol, name)}?g_tk=${computeGtk(uid)}`,
      body: makeRequest(name, header, data, extReqHead),
      ...(timeoutMs && { timeoutMs }),
      ...(isChange && { isChange }),
      ...(isOnce && { isOnce }),
    });

    const answer = readAnswer(name, reply.data);
    if (answer.state === 'done') return answer.data as Loose<Answer>;

    const about = { protocol, cmdName: name, cmd, traceId: reply.traceId, httpStatus: reply.status };
    if (answer.state === 'malformed') {
      log.error(`${name} 的响应无法使用（${answer.field ?? 'data'}）`, about.traceId);
      throw new RequestProtocolError({
        ...about,
        ret: -1,
        retmsg: translate('服务器返回的数据有误，请稍后重试'),
      });
    }
    if (sessionExpiredRetCodes.includes(answer.code)) {
      this.options.onSessionExpired?.();
      throw new SessionExpiredError();
    }
    const Refusal = rateLimitRetCodes.includes(answer.code) ? RateLimitError : RequestProtocolError;
    throw new Refusal({ ...about, ret: answer.code, retmsg: answer.message });
  }

  /** A plain JSON call. Return codes inside the reply are for the caller to read. */
  async rest<Answer>(call: RestCall): Promise<Answer> {
    const { data } = await this.options.apiClient.request(call);
    return data as Answer;
  }
}
