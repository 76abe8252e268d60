import type { Config } from '../../common/config';
import type { CredentialRecord } from '../../common/credential';
import { isWithinDomain } from '../../common/hosts';
import type { WebAnswer, WebRequest } from '../../common/networkRecords';
import { collectorsOf } from '../../common/telemetry/collectorsOf';
import { textOfError } from '../../common/textOfError';
import { isSignedAddress } from '../../common/version/requestSigner';
import type { SessionResponse, ShellSession } from '../../shell/types';
import { createMainLogger } from '../log/logger';
import { cookieHeader } from './cookieHeader';
import { beginningOf, redactForLog, redactText, summariseBodyForLog } from './redactForLog';

const log = createMainLogger('ipc:network');
const tag = '[Main:network:request]';
const longestMs = 150_000;
const longestBeaconMs = 5000;
/** Notes, the safe box, passwords, and archives, which may lie in the box: the log keeps none of their texts and names. */
const privatePaths = /\/(harbelNote|harbelSafeBox|harbelPwd|decompress)\b/;
const tokenCookie = 'hbctoken';

type Reply = {
  ret?: unknown;
  retcode?: unknown;
  code?: unknown;
  data?: {
    ret?: unknown;
    rsp_header?: { retcode?: unknown; retmsg?: unknown };
    rsp_body?: { RspMsg_body?: unknown };
  };
} | null;

interface LoggedRequest {
  masked: string;
  isPrivate: boolean;
  cookie: string;
  limit: number;
}

/**
 * Sends the pages' web requests. Pages can't reach the network themselves; here the request gets the account's
 * cookies, if its host may have them, and the log an account of it without secrets.
 */
export class WebRequestProxy {
  private sessionToken: string | null = null;
  /** Counts the accounts: an answer that comes after the end of one isn't for the next. */
  private turn = 0;
  /** On their way to collectors. */
  private readonly reports = new Set<Promise<void>>();

  constructor(
    private readonly needs: {
      session: ShellSession;
      config: Config;
      loadCredential(): CredentialRecord | null;
      isDevelopment: boolean;
    },
  ) {}

  isAllowedRequestHost(address: string): boolean {
    const { beaconHost, adsHost, adReportHost } = this.needs.config;
    const url = webAddress(address);
    return (
      Boolean(url) &&
      (this.isProductAddress(address) || [beaconHost, adsHost, adReportHost].includes(url!.hostname))
    );
  }

  private isProductAddress(address: string): boolean {
    const { webDomain } = this.needs.config;
    const url = webAddress(address);
    return url !== undefined && isWithinDomain(url.hostname, webDomain);
  }

  async readSessionToken(): Promise<string | null> {
    if (this.sessionToken) return this.sessionToken;
    const { turn } = this;
    const cookies = await this.needs.session.cookiesFor(this.needs.config.siteAddress);
    const value = cookies.find(({ name }) => name === tokenCookie)?.value;
    if (isPositive(value) && turn === this.turn) this.sessionToken = value;
    return this.sessionToken;
  }

  forgetSessionToken(): void {
    this.turn++;
    this.sessionToken = null;
  }

  /** Fails only for a host that pages may not reach; everything else is told in the answer. */
  async request(request: WebRequest): Promise<WebAnswer> {
    const { url, method = 'GET', headers = {}, body, timeoutMs, isOnce } = request;
    if (!this.isAllowedRequestHost(url)) {
      const host = URL.canParse(url) ? new URL(url).host : url;
      log.warn(`${tag} 拒绝（域不在白名单）:`, host);
      throw new Error(`network.request: 域不在白名单: ${host}`);
    }
    const address = await this.complete(url);
    const masked = withToken(address, '***');
    const isPrivate = privatePaths.test(url);
    const limit = this.needs.isDevelopment ? 100_000 : 512;
    afterwards(() => {
      log.info(`${tag} → ${method} ${masked}`);
      if (!isPrivate) log.info(`${tag} body:`, summariseBodyForLog(body ?? undefined, limit));
    });
    try {
      const text = body === undefined || body === null ? undefined : JSON.stringify(body);
      const own = Object.entries(headers).filter(([name]) => name.toLowerCase() !== 'cookie');
      const ownCookie = Object.entries(headers).find(([name]) => name.toLowerCase() === 'cookie')?.[1] ?? '';
      const cookie = this.cookiesFor(address, ownCookie);
      const sent = this.needs.session.request({
        url: address,
        method,
        headers: Object.fromEntries(own.map(([name, value]) => [name.toLowerCase(), String(value)])),
        cookie,
        body: text,
        isOnce: isOnce === true,
        signal: AbortSignal.timeout(Math.min(Number(timeoutMs) || longestMs, longestMs)),
        redirect: async target => {
          if (!this.isAllowedRequestHost(target)) return 'refuse';
          const isSameHost = new URL(target).host === new URL(address).host;
          return { cookie: await this.cookiesFor(target, isSameHost ? ownCookie : '') };
        },
      });
      const [response, sentCookie] = await Promise.all([sent, cookie]);
      return this.read(response, { masked, isPrivate, cookie: sentCookie, limit });
    } catch (error) {
      log.error(`${tag} error:`, error);
      return {
        status: 0,
        headers: {},
        body: { error: textOfError(error) },
      };
    }
  }

  /** Tells the collector of usage, without anybody's cookies. Nobody waits for it, or hears of a failure. */
  sendBeacon(url: string): void {
    const { beaconHost } = this.needs.config;
    if (beaconHost && webAddress(url)?.hostname === beaconHost) void this.tellCollector(url);
  }

  /** Of a page that has gone meanwhile. */
  sendReport(url: string, body: string): void {
    if (!collectorsOf(this.needs.config).includes(url.split('?', 1)[0]!)) return;
    const sent = this.tellCollector(url, body);
    this.reports.add(sent);
    void sent.then(() => this.reports.delete(sent));
  }

  /** Before the host ends. */
  async reportsSent(): Promise<void> {
    await Promise.all(this.reports);
  }

  private async tellCollector(url: string, body?: string): Promise<void> {
    const headers: Record<string, string> = body ? { 'content-type': 'text/plain;charset=UTF-8' } : {};
    const signal = AbortSignal.timeout(longestBeaconMs);
    await this.needs.session
      .request({ url, method: 'POST', headers, cookie: null, body, signal, onlyHead: true })
      .catch(() => {});
  }

  /** Adds the client's registration and, for the product, the session's own token. */
  private async complete(url: string): Promise<string> {
    if (isSignedAddress(url)) return url;
    const address = `${url}${url.includes('?') ? '&' : '?'}hbt_appid=${this.needs.config.applicationId}`;
    if (!this.isProductAddress(url)) return address;
    try {
      const token = await this.readSessionToken();
      return token ? withToken(address, token) : address;
    } catch (error) {
      log.warn(`${tag} 读取 session hbctoken 失败:`, error);
      return address;
    }
  }

  /** One header: the page's own cookies, the account's, then the stored ones whose names aren't there yet. */
  private async cookiesFor(address: string, own: string): Promise<string> {
    const credential = this.isProductAddress(address) ? this.needs.loadCredential() : null;
    const pairs = `${own};${credential ? cookieHeader(credential) : ''}`
      .split(';')
      .map(pair => pair.trim())
      .filter(Boolean);
    if (!pairs.some(pair => pair.startsWith('env_name='))) {
      const names = new Set(pairs.map(nameOfPair));
      for (const { name, value } of await this.needs.session.cookiesFor(address)) {
        if (!names.has(name)) pairs.push(`${name}=${value}`);
      }
    }
    return pairs.join('; ');
  }

  private read(response: SessionResponse, about: LoggedRequest): WebAnswer {
    const { status, headers } = response;
    const text = new TextDecoder().decode(response.body);
    const type = headers['content-type'] ?? '';
    const beginning = () => (about.isPrivate ? '(private)' : redactText(text.slice(0, 500)));
    if (!text) {
      log.warn(`${tag} 响应体为空:`, `url=${about.masked}`, `status=${status}`, `content-type=${type}`);
      return { status, headers, body: null };
    }
    if (!type.includes('application/json') && !/^\s*[{[]/.test(text)) {
      log.error(`${tag} 响应非 JSON，content-type:`, type, 'body(前500):', beginning());
      return {
        status,
        headers,
        body: { error: `服务端返回非 JSON 响应，status=${status}，content-type=${type}` },
      };
    }
    let body: Reply;
    try {
      body = parseLoosely(text);
    } catch (error) {
      const message = textOfError(error);
      // The message quotes the text.
      log.error(`${tag} JSON 解析失败:`, about.isPrivate ? '' : message, 'body(前500):', beginning());
      return { status, headers, body: { error: `JSON 解析失败: ${message}`, rawText: text.slice(0, 1000) } };
    }
    afterwards(() => this.logReply(response, body, about));
    return { status, headers, body };
  }

  private logReply({ status, headers }: SessionResponse, reply: Reply, about: LoggedRequest) {
    const trace = `x-trace-id=${headers['x-trace-id'] || '(none)'}`;
    const cut = (value: unknown, limit = about.limit) => (JSON.stringify(value) ?? '').slice(0, limit);
    const shown = (value: unknown, limit = about.limit) =>
      about.isPrivate ? '(private)' : cut(redactForLog(beginningOf(value, limit)), limit);
    const { rsp_header: head, rsp_body: data } = reply?.data ?? {};
    log.info(`${tag} ← ${status}`, trace, 'header:', shown(head?.retmsg), 'body:', shown(data?.RspMsg_body));

    const standard = head?.retcode;
    const simple = typeof reply?.ret === 'number' ? reply.ret : reply?.data?.ret;
    const third = typeof reply?.retcode === 'number' ? reply.retcode : reply?.code;
    if (![standard, simple, third].some(code => typeof code === 'number' && code !== 0)) return;
    log.warn(
      `${tag} 非零 retcode 诊断:`,
      `url=${about.masked}`,
      trace,
      `stdRetcode=${standard}`,
      `simpleRet=${simple}`,
      `v3Retcode=${third}`,
      `credential.uid=${this.needs.loadCredential()?.uid ?? '(null)'}`,
      `sentCookieKeys=${about.cookie.split('; ').filter(Boolean).map(nameOfPair).join(',')}`,
      `response(前500)=${shown(reply, 500)}`,
    );
  }
}

/** Writing the log takes as long as all the rest: the request and its answer go first. */
const afterwards = (tell: () => void) => void setImmediate(tell);

const nameOfPair = (pair: string) => pair.split('=', 1)[0] ?? '';

const isPositive = (value: string | undefined): value is string =>
  value !== undefined && Number.isFinite(Number(value)) && Number(value) > 0;

function webAddress(address: string): URL | undefined {
  const url = URL.canParse(address) ? new URL(address) : undefined;
  return url && /^https?:$/.test(url.protocol) ? url : undefined;
}

/** Replaces the value of the first `g_tk`. */
const withToken = (address: string, token: string) => address.replace(/([?&]g_tk=)[^&#]*/, `$1${token}`);

/** Some answers escape apostrophes, which JSON doesn't know. */
function parseLoosely(text: string): Reply {
  try {
    return JSON.parse(text);
  } catch {
    return JSON.parse(text.replaceAll("\\'", "'"));
  }
}
