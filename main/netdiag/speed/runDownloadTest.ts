import {
  type DownloadCaseResult,
  type DownloadTestAccount,
  type DownloadTestCase,
  type DownloadTestProgress,
  type DownloadTestReport,
  downloadTestCases,
  formatDiagRate,
} from '../../../common/netDiag';
import { downloadConcurrency } from '../tiers';
import { watchForStandstill } from '../watchForStandstill';
import { compareDownload } from './compareDownload';
import { steadyMs } from './computeRateStats';
import { levelOf } from './levelOf';
import { MirrorSearch } from './MirrorSearch';
import { type DownloadMeasurement, type DownloadStream, measureStreams } from './measureStreams';
import { type PreparedTarget, type PrepareNeeds, prepareDownloadTarget } from './prepareDownloadTarget';
import { splitRanges } from './splitRanges';

const streamedBytes = 50_000_000;
const total = downloadTestCases.length;

/** Never fails: what went wrong stands in the report. */
export async function runDownloadTest(needs: PrepareNeeds): Promise<DownloadTestReport> {
  const { webapp, fallbackTier, log } = needs;
  const startedAt = Date.now();
  const account: DownloadTestAccount = {
    loggedIn: webapp !== null,
    tier: fallbackTier,
    vipEndTime: 0,
    testFile: null,
    concurrency: downloadConcurrency(fallbackTier),
  };
  log('info', '── Harbel下载服务：读取账号与测试文件 ──');
  const prepared = await prepareDownloadTarget(needs, account);
  log('info', '── 第三方资源：探测可用 CDN ──');
  const mirrors = new MirrorSearch(needs);
  await mirrors.next();

  const cases: DownloadCaseResult[] = [];
  for (const [index, test] of downloadTestCases.entries()) {
    const concurrency = test.concurrency ?? account.concurrency;
    cases.push(
      await new DownloadCase(needs, { ...test, concurrency }, index, account).run(prepared, mirrors),
    );
  }

  const cleanup = await prepared.cleanup?.();
  if (cleanup) log(cleanup.ok ? 'info' : 'error', cleanup.message);
  const comparison = compareDownload(cases);
  const { state, text } = comparison.conclusion;
  log(levelOf(state), `结论：${text}`);
  const totalBytes = cases.reduce((sum, { bytes }) => sum + bytes, 0);
  return { account, cases, comparison, cleanup, totalBytes, startedAt, finishedAt: Date.now() };
}

class DownloadCase {
  private readonly name: string;

  constructor(
    private readonly needs: PrepareNeeds,
    private readonly test: DownloadTestCase,
    private readonly index: number,
    private readonly account: DownloadTestAccount,
  ) {
    this.name = `[${test.source}] ${test.label}`;
  }

  async run(prepared: PreparedTarget, mirrors: MirrorSearch): Promise<DownloadCaseResult> {
    const { config, signal } = this.needs;
    if (signal.aborted) return this.idle('skip', '已停止');
    if (this.test.id === 'tp-cn-single') return this.runMirrors(mirrors);
    if (this.test.id === 'tp-intl-single') {
      const url = `${config.netdiag.speedTest}/__down?bytes=${streamedBytes}`;
      return this.end(await this.measure([{ url, loops: true }]));
    }
    if (!prepared.target) return this.idle(prepared.state, prepared.reason);
    const { url, cookie, size } = prepared.target;
    const referer = `${config.siteAddress}/`;
    const ranges = splitRanges(size, this.test.concurrency ?? 1);
    return this.end(await this.measure(ranges.map(range => ({ url, cookie, referer, range }))));
  }

  /** A mirror may refuse although it has just answered. */
  private async runMirrors(mirrors: MirrorSearch): Promise<DownloadCaseResult> {
    const refused: string[] = [];
    while (mirrors.found) {
      const { url, size } = mirrors.found;
      const measured = await this.measure([{ url, range: [0, size - 1] }]);
      const isRefused = !measured.ok && !measured.bytes && !this.needs.signal.aborted;
      if (!isRefused) return this.end(measured, refused.length ? `（已从 ${refused.join('；')} 切换）` : '');
      const note = `${hostOfUrl(url)} ${measured.message}`;
      this.needs.log('warn', `${this.name}：${note}，切换镜像重测`);
      refused.push(note);
      await mirrors.next();
    }
    const message = '国内第三方资源均不可用';
    return this.idle('fail', refused.length ? `${message}（${refused.join('；')}）` : message);
  }

  private async measure(streams: DownloadStream[]): Promise<DownloadMeasurement & { host: string }> {
    const host = hostOfUrl(streams[0]!.url);
    const running = this.result('running', '测速中…', { host });
    this.tell(running, true);
    this.needs.log('info', `${this.name}：开始（${host}）`);
    const { session, signal } = this.needs;
    const once = () =>
      measureStreams(session, streams, signal, (bytes, liveBps) => this.tell({ ...running, bytes, liveBps }));
    const hasStoodStill = watchForStandstill();
    const measured = await once();
    // A slow machine that has stood still may take longer to go on than a line that is dead.
    const isDoubtful = hasStoodStill() && !measured.ok && !signal.aborted;
    return { ...(isDoubtful ? await once() : measured), host };
  }

  private end(measured: DownloadMeasurement & { host: string }, note = ''): DownloadCaseResult {
    const { ok, message, broken, ...figures } = measured;
    const { steadyBps, peakBps, durationMs } = figures;
    const text = [
      `稳定 ${formatDiagRate(steadyBps)}，峰值 ${formatDiagRate(peakBps)}`,
      durationMs < steadyMs ? '（下载时长不足 2.5 秒，结果仅供参考）' : '',
      broken ? `（部分连接中断：${broken}）` : '',
      note,
    ].join('');
    const state = ok ? 'ok' : this.needs.signal.aborted ? 'skip' : 'fail';
    return this.tellEnd(this.result(state, ok ? text : message, figures));
  }

  private idle(state: 'skip' | 'fail', message: string): DownloadCaseResult {
    return this.tellEnd(this.result(state, message));
  }

  private tellEnd(result: DownloadCaseResult): DownloadCaseResult {
    this.tell(result, true);
    this.needs.log(levelOf(result.state), `${this.name}：${result.message}`);
    return result;
  }

  private tell(result: DownloadCaseResult, withAccount = false): void {
    const progress: DownloadTestProgress = { index: this.index, total, result };
    this.needs.onProgress(withAccount ? { ...progress, account: { ...this.account } } : progress);
  }

  private result(
    state: DownloadCaseResult['state'],
    message: string,
    figures: Partial<DownloadCaseResult> = {},
  ): DownloadCaseResult {
    const none = { bytes: 0, durationMs: 0, ttfbMs: null, avgBps: 0, steadyBps: 0, peakBps: 0, samples: [] };
    return { ...this.test, state, message, ...none, ...figures };
  }
}

const hostOfUrl = (url: string) => new URL(url).hostname;
