import type { Config } from '../../common/config';
import type { CredentialRecord } from '../../common/credential';
import { isWithinDomain } from '../../common/hosts';
import { giveUpAfter, signalAfter } from '../../common/limit';
import type { WebAnswer, WebRequest, WebText } from '../../common/networkRecords';
import { textOfError } from '../../common/textOfError';
import { isSignedAddress } from '../../common/version/requestSigner';
import type { SessionResponse, ShellSession } from '../../shell/types';
import { createMainLogger } from '../log/logger';
import { cookieHeader } from './cookieHeader';
import { type Reply, RequestLog } from './RequestLog';
import { webAddress } from './webAddress';

const log = createMainLogger('ipc:network');
const tag = '[Main:network:request]';
const longestMs = 150_000;
const tokenCookie = 'hbctoken';
/** Of a text, in bytes. */
const mostShown = 2 * 1024 * 1024;

/**
 * Sends the pages' web requests: pages can't reach the network themselves. A request gets the account's cookies, if
 * its host may have them.
 */
export class WebRequestProxy {
  private sessionToken: string | null = null;
  /** Counts the accounts: an answer that comes after the end of one isn't for the next. */
  private turn = 0;
  /** What changes something, and has no answer yet. */
  private readonly changes = new Set<Promise<WebAnswer>>();

  constructor(
    private readonly needs: {
      session: ShellSession;
      config: Config;
      loadCredential(): CredentialRecord | null;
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

  get hasChanges(): boolean {
    return this.changes.size > 0;
  }

  /** Before the host ends: a page may show already what it has asked for. */
  async changesAnswered(): Promise<true> {
    await Promise.allSettled(this.changes);
    return true;
  }

  /** Fails only for a host that pages may not reach; everything else is told in the answer. */
  request(request: WebRequest): Promise<WebAnswer> {
    const answer = this.send(request);
    if (request.isChange) {
      this.changes.add(answer);
      const forget = () => this.changes.delete(answer);
      answer.then(forget, forget);
    }
    return answer;
  }

  /** A page couldn't read it by itself: the servers that keep files don't allow that to pages of others. */
  async readText(url: string): Promise<WebText> {
    const { webDomain, storageHosts } = this.needs.config;
    const isFromService = (address: string) => {
      const { hostname = '' } = webAddress(address) ?? {};
      return [webDomain, ...storageHosts].some(domain => isWithinDomain(hostname, domain));
    };
    if (!isFromService(url)) throw new Error('No text of the service lies there');
    const { status, body } = await this.needs.session.request({
      url,
      method: 'GET',
      headers: {},
      cookie: null,
      mostBytes: mostShown + 1,
      signal: signalAfter(longestMs),
      redirect: async target => (isFromService(target) ? { cookie: '' } : 'refuse'),
    });
    const truncated = body.length > mostShown;
    // A character that the cut goes through is left out.
    const content = new TextDecoder().decode(body.subarray(0, mostShown), { stream: truncated });
    return { status, content, truncated };
  }

  private async send(request: WebRequest): Promise<WebAnswer> {
    const { url, method = 'GET', headers = {}, body, timeoutMs, isOnce } = request;
    if (!this.isAllowedRequestHost(url)) {
      const host = URL.canParse(url) ? new URL(url).host : url;
      log.warn(`${tag} 拒绝（域不在白名单）:`, host);
      throw new Error(`network.request: 域不在白名单: ${host}`);
    }
    const address = await this.complete(url);
    const requestLog = new RequestLog(withToken(address, '***'));
    requestLog.sent(method, body);
    const limitMs = Math.min(Number(timeoutMs) || longestMs, longestMs);
    const over = new AbortController();
    const stopLimit = giveUpAfter(limitMs, () => over.abort(new Error(`No answer after ${limitMs} ms`)));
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
        signal: over.signal,
        redirect: async target => {
          if (!this.isAllowedRequestHost(target)) return 'refuse';
          const isSameHost = new URL(target).host === new URL(address).host;
          return { cookie: await this.cookiesFor(target, isSameHost ? ownCookie : '') };
        },
      });
      const [response, sentCookie] = await Promise.all([sent, cookie]);
      return this.read(response, requestLog, sentCookie);
    } catch (error) {
      requestLog.failed(error);
      return { status: 0, headers: {}, body: { error: textOfError(error) } };
    } finally {
      stopLimit();
    }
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

  private read(response: SessionResponse, requestLog: RequestLog, cookie: string): WebAnswer {
    const { status, headers } = response;
    const text = new TextDecoder().decode(response.body);
    const type = headers['content-type'] ?? '';
    if (!text) {
      requestLog.emptyAnswer(status, type);
      return { status, headers, body: null };
    }
    if (!type.includes('application/json') && !/^\s*[{[]/.test(text)) {
      requestLog.foreignAnswer(type, text);
      const error = `服务端返回非 JSON 响应，status=${status}，content-type=${type}`;
      return { status, headers, body: { error } };
    }
    let body: Reply;
    try {
      body = parseLoosely(text);
    } catch (error) {
      const reason = textOfError(error);
      requestLog.brokenAnswer(reason, text);
      return { status, headers, body: { error: `JSON 解析失败: ${reason}`, rawText: text.slice(0, 1000) } };
    }
    requestLog.answered(response, body, { cookie, uid: () => this.needs.loadCredential()?.uid });
    return { status, headers, body };
  }
}

const nameOfPair = (pair: string) => pair.split('=', 1)[0] ?? '';

const isPositive = (value: string | undefined): value is string =>
  value !== undefined && Number.isFinite(Number(value)) && Number(value) > 0;

/** Replaces the value of the first `g_tk`. */
const withToken = (address: string, token: string) => address.replace(/([?&]g_tk=)[^&#]*/, `$1${token}`);

/** Some answers escape apostrophes, which JSON doesn't know. */
export function parseLoosely(text: string): Reply {
  try {
    return JSON.parse(text);
  } catch {
    return JSON.parse(text.replaceAll("\\'", "'"));
  }
}
