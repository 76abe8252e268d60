import { textOfError } from '../../common/textOfError';

/** What systems, the browser and the library for TLS call the same things, in words for people. */
const words: [RegExp, string][] = [
  [/PROXY_CONNECTION_FAILED|TUNNEL_CONNECTION_FAILED/, '代理服务器无法连接'],
  [/INTERNET_DISCONNECTED|UNREACH|NETWORK_ACCESS_DENIED/, '网络不可达'],
  [/REFUSED/, '连接被拒绝'],
  [/EAI_AGAIN|ESERVFAIL/, 'DNS 服务器没有回应'],
  [/ENOTFOUND|ENODATA/, '找不到该域名'],
  [/NAME_NOT_RESOLVED/, '域名无法解析'],
  [/TIMED_?OUT|ETIMEOUT/, '连接超时'],
  [/ALTNAME|COMMON_NAME/, '证书不属于该域名'],
  [/CERT_DATE|CERT_HAS_EXPIRED|CERT_NOT_YET_VALID/, '证书不在有效期内'],
  [/CERT_AUTHORITY|SELF_SIGNED|UNABLE_TO_(GET_ISSUER|VERIFY)/, '证书颁发者不受信任'],
  [/RESET|hang up|EPIPE|ABORTED|_CLOSED|EMPTY_RESPONSE|NETWORK_CHANGED|socket disconnected/, '连接中断'],
  [/SSL|EPROTO/, '加密握手失败'],
  [/ENOSPC|EDQUOT/, '磁盘空间不足'],
];

export function explainError(error: unknown): string {
  const text = textOfError(error);
  const code = (error as NodeJS.ErrnoException | undefined)?.code ?? text;
  return words.find(([pattern]) => pattern.test(`${code} ${text}`))?.[1] ?? text;
}
