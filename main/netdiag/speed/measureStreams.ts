import { giveUpAfter } from '../../../common/limit';
import type { RateStats } from '../../../common/netDiag';
import type { ShellSession } from '../../../shell/types';
import { explainError } from '../explainError';
import { RateMeter, type TellRate } from './RateMeter';

const windowMs = 8000;
const firstByteMs = 10_000;
const mostBytes = 128 * 2 ** 20;
const brokenOff = '传输途中断开';

export interface DownloadStream {
  url: string;
  cookie?: string;
  referer?: string;
  /** The first and the last byte. */
  range?: readonly [number, number];
  /** Opened again when it ends early. */
  loops?: boolean;
}

export interface DownloadMeasurement extends RateStats {
  ok: boolean;
  /** Why it has ended; empty when its time was over. */
  message: string;
  /** Connections have broken off, while others went on. */
  broken?: string;
  bytes: number;
  durationMs: number;
  ttfbMs: number | null;
}

type Counter = Pick<ShellSession, 'count'>;

/** A download as the client's own go, of which nothing is kept. */
export function openDownloadStream(
  session: Counter,
  { url, cookie = '', referer, range }: DownloadStream,
  hear: {
    signal: AbortSignal;
    onHead(status: number, headers: Record<string, string>): void;
    onBytes?(count: number): void;
  },
): Promise<void> {
  return session.count({
    url,
    cookie,
    // What is counted has to be what the line carries.
    headers: {
      'accept-encoding': 'identity',
      ...(referer && { referer }),
      ...(range && { range: `bytes=${range.join('-')}` }),
    },
    ...hear,
  });
}

/** All streams at once, counted together. */
export async function measureStreams(
  session: Counter,
  streams: readonly DownloadStream[],
  signal: AbortSignal,
  tell: TellRate,
): Promise<DownloadMeasurement> {
  const startedAt = performance.now();
  const meter = new RateMeter(tell);
  const end = new AbortController();
  let ttfbMs: number | null = null;
  let bytes = 0;
  let outcome: { ok: boolean; message: string } | undefined;
  let broken: string | undefined;
  const finish = (ok: boolean, message: string) => {
    outcome ??= { ok, message };
    end.abort();
  };

  let stopLimit = giveUpAfter(firstByteMs, () => finish(false, '首包超时（10 秒未收到数据）'));
  const onBytes = (count: number) => {
    if (outcome) return;
    if (ttfbMs === null) {
      ttfbMs = Math.round(performance.now() - startedAt);
      stopLimit();
      stopLimit = giveUpAfter(windowMs, () => {
        meter.stop();
        finish(!meter.isDead, meter.isDead ? brokenOff : '');
      });
      meter.begin();
    }
    bytes += count;
    meter.advance('all', bytes);
    if (bytes >= mostBytes) finish(true, '达到单项流量上限');
  };
  const onHead = (status: number, headers: Record<string, string>) => {
    if (status !== 200 && status !== 206) finish(false, refusalText(status, headers));
  };
  /** Answers whether it has come to its end. */
  const read = async (stream: DownloadStream): Promise<boolean> => {
    try {
      for (let before = -1; bytes > before && !outcome; ) {
        before = stream.loops ? bytes : Infinity;
        await openDownloadStream(session, stream, { signal: end.signal, onHead, onBytes });
      }
      return true;
    } catch (error) {
      // Once something has come, the browser says only that it broke off.
      if (!outcome) broken ??= bytes ? brokenOff : explainError(error);
      return false;
    }
  };
  const stop = () => finish(false, '已停止');
  signal.addEventListener('abort', stop);
  if (signal.aborted) stop();
  const reading = Promise.all(streams.map(read)).then(ends => {
    if (!bytes) finish(false, broken ? `连接失败：${broken}` : '未收到数据');
    else if (!ends.includes(true)) finish(false, brokenOff);
    else finish(true, broken ? '' : '数据已全部下载');
  });
  await Promise.race([reading, new Promise(resolve => end.signal.addEventListener('abort', resolve))]);
  signal.removeEventListener('abort', stop);
  stopLimit();
  return { ...meter.stop(), ...outcome!, broken, ttfbMs };
}

function refusalText(status: number, headers: Record<string, string>): string {
  if (status !== 403 && status !== 429) return `资源返回 HTTP ${status}`;
  const code = headers['x-ccdn-forbid-code'];
  return `资源返回 HTTP ${status}（CDN 拒绝访问，多为按 IP 的访问频率限制${code ? `，${code}` : ''}）`;
}
