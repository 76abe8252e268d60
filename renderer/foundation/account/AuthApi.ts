import { tokenHash } from '../../../common/tokenHash';
import { AuthProtocolError } from '../errors';
import { translate } from '../i18n/i18n';
import type { RequestService } from '../request/RequestService';

export interface Ticket {
  uid: string;
  uidKey: string;
  nickname: string;
  avatarUrl: string;
  /** In seconds. */
  expiresIn: number;
}

interface Reply {
  ret?: number;
  retcode?: number;
  msg?: string;
  data?: { [field: string]: unknown };
  result?: { code?: unknown };
}

/** The web site's sign-in endpoints. Their replies carry return codes of their own. */
export class AuthApi {
  constructor(private readonly request: Pick<RequestService, 'rest'>) {}

  async verifyCode(code: string, callbackAppId: string): Promise<Ticket> {
    const query = new URLSearchParams({
      g_tk: String(tokenHash('')),
      appid: callbackAppId,
      action: 'web_login',
      callback: 'harbel',
      code,
      state: '1',
    });
    return toTicket(await this.request.rest<Reply>({ url: `/login/verify_code?${query}` }), 'verify_code');
  }

  async getTicket(loginType: string, code: string, appId: string): Promise<Ticket> {
    const body = { login_type: loginType, code, app_id: appId };
    const reply = await this.request.rest<Reply>({ method: 'POST', url: '/api/v3/account/get_ticket', body });
    return toTicket(reply, 'get_ticket');
  }

  /** A code for one signed-in jump into the web site. */
  async genHarbelCode(): Promise<string> {
    const endpoint = 'gen_harbel_code';
    const url = '/api/v3/account/userlogin/gen_harbel_code';
    const reply = checkReply(await this.request.rest<Reply>({ method: 'POST', url, body: {} }), endpoint);
    const code = reply.result?.code || reply.data?.code;
    if (typeof code !== 'string' || !code) {
      throw protocolError(endpoint, -1, translate('{{endpoint}} 响应缺少 code 字段', { endpoint }));
    }
    return code;
  }
}

const protocolError = (endpoint: string, ret: number, message: string) =>
  new AuthProtocolError({ ret, endpoint, message });

function checkReply(reply: Reply | null | undefined, endpoint: string): Reply {
  if (!reply || typeof reply !== 'object') {
    throw protocolError(endpoint, -1, translate('{{endpoint}} 响应为空', { endpoint }));
  }
  const ret = reply.ret ?? reply.retcode ?? -1;
  if (ret !== 0) {
    const message = reply.msg || 'unknown error';
    throw protocolError(
      endpoint,
      ret,
      translate('{{endpoint}} 失败: {{message}} (ret={{ret}})', { endpoint, message, ret }),
    );
  }
  return reply;
}

function toTicket(reply: Reply | null | undefined, endpoint: string): Ticket {
  const { data } = checkReply(reply, endpoint);
  if (!data || typeof data !== 'object') {
    throw protocolError(endpoint, -1, translate('{{endpoint}} 响应缺少 data 字段', { endpoint }));
  }
  return {
    uid: String(data.uid ?? ''),
    uidKey: String(data.uid_key ?? ''),
    nickname: String(data.nickname ?? ''),
    avatarUrl: String(data.avatar_url ?? ''),
    expiresIn: Number(data.expires_in) || 0,
  };
}
