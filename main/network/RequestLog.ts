import type { SessionResponse } from '../../shell/types';
import { isDevelopment } from '../log/development';
import { createMainLogger } from '../log/logger';
import { beginningOf, redactForLog, redactText, summariseBodyForLog } from './redactForLog';

const log = createMainLogger('ipc:network');
const tag = '[Main:network:request]';
/** Of a body, in letters. */
const longest = isDevelopment ? 100_000 : 512;
/** Notes, the safe box, passwords, and archives, which may lie in the box: the log keeps none of their texts and names. */
const privatePaths = /\/(harbelNote|harbelSafeBox|harbelPwd|decompress)\b/;

/** What the service has answered. Its code stands in one of three places. */
export type Reply = {
  ret?: unknown;
  retcode?: unknown;
  code?: unknown;
  data?: {
    ret?: unknown;
    rsp_header?: { retcode?: unknown; retmsg?: unknown };
    rsp_body?: { RspMsg_body?: unknown };
  };
} | null;

/** What the log may say of one web request: no secret, and no text of what is private. */
export class RequestLog {
  private readonly isPrivate: boolean;

  /** The address is without its token. */
  constructor(private readonly address: string) {
    this.isPrivate = privatePaths.test(address);
  }

  sent(method: string, body: unknown): void {
    afterwards(() => {
      log.info(`${tag} → ${method} ${this.address}`);
      if (!this.isPrivate) log.info(`${tag} body:`, summariseBodyForLog(body ?? undefined, longest));
    });
  }

  failed(error: unknown): void {
    log.error(`${tag} error:`, error);
  }

  emptyAnswer(status: number, type: string): void {
    log.warn(`${tag} 响应体为空:`, `url=${this.address}`, `status=${status}`, `content-type=${type}`);
  }

  foreignAnswer(type: string, text: string): void {
    log.error(`${tag} 响应非 JSON，content-type:`, type, 'body(前200):', this.beginning(text, 200));
  }

  brokenAnswer(reason: string, text: string): void {
    // The reason quotes the text.
    log.error(
      `${tag} JSON 解析失败:`,
      this.isPrivate ? '' : reason,
      'body(前500):',
      this.beginning(text, 500),
    );
  }

  answered(
    { status, headers }: SessionResponse,
    reply: Reply,
    asked: { cookie: string; uid(): string | undefined },
  ): void {
    afterwards(() => {
      const trace = `x-trace-id=${headers['x-trace-id'] || '(none)'}`;
      const { rsp_header: head, rsp_body: data } = reply?.data ?? {};
      const [message, body] = [head?.retmsg, data?.RspMsg_body].map(value => this.shown(value, longest));
      log.info(`${tag} ← ${status}`, trace, 'header:', message, 'body:', body);

      const standard = head?.retcode;
      const simple = typeof reply?.ret === 'number' ? reply.ret : reply?.data?.ret;
      const third = typeof reply?.retcode === 'number' ? reply.retcode : reply?.code;
      if (![standard, simple, third].some(code => typeof code === 'number' && code !== 0)) return;
      const cookies = asked.cookie.split('; ').filter(Boolean);
      log.warn(
        `${tag} 非零 retcode 诊断:`,
        `url=${this.address}`,
        trace,
        `stdRetcode=${standard}`,
        `simpleRet=${simple}`,
        `v3Retcode=${third}`,
        `credential.uid=${asked.uid() ?? '(null)'}`,
        `sentCookieKeys=${cookies.map(pair => pair.split('=', 1)[0]).join(',')}`,
        `response(前500)=${this.shown(reply, 500)}`,
      );
    });
  }

  private beginning(text: string, length: number): string {
    return this.isPrivate ? '(private)' : redactText(text.slice(0, length));
  }

  private shown(value: unknown, limit: number): string {
    if (this.isPrivate) return '(private)';
    return (JSON.stringify(redactForLog(beginningOf(value, limit))) ?? '').slice(0, limit);
  }
}

/** Writing the log takes as long as all the rest: the request and its answer go first. */
const afterwards = (tell: () => void) => void setImmediate(tell);
