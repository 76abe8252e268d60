import type {
  DownloadTestProgress,
  DownloadTestReport,
  UploadTestProgress,
  UploadTestReport,
} from '../../../common/netDiag';
import { createMainLogger } from '../../log/logger';
import type { TransferMembership } from '../../transfer/TransferMembership';
import { createNetDiagWebapp, type WebappNeeds } from '../cloud';
import type { DiagLog } from '../DiagLog';
import { uploadEngineAdapter } from '../engine';
import { tierOf } from '../tiers';
import { runDownloadTest } from './runDownloadTest';
import { runUploadTest } from './runUploadTest';
import type { SpeedTestNeeds } from './SpeedTestNeeds';
import { TestDir } from './TestDir';
import { TestTraces } from './TestTraces';

const log = createMainLogger('netdiag');

interface SpeedTestsNeeds extends WebappNeeds {
  session: WebappNeeds['session'] & SpeedTestNeeds['session'];
  config: WebappNeeds['config'] & SpeedTestNeeds['config'];
  engines: Parameters<typeof uploadEngineAdapter>[0];
  membership: Pick<TransferMembership, 'get'>;
  logClientConfig(log: DiagLog): Promise<void>;
  userData: string;
}

interface Listener<Progress> {
  log: DiagLog;
  onProgress(progress: Progress): void;
}

interface Run {
  stop: AbortController;
  ended: Promise<unknown>;
}

/** The speed tests of the signed-in account. Each ends only when everything that it has made is gone. */
export class SpeedTests {
  private upload: Run | undefined;
  private readonly downloads = new Set<Run>();

  constructor(private readonly needs: SpeedTestsNeeds) {}

  async runUpload({
    includeFolder,
    ...listener
  }: Listener<UploadTestProgress> & { includeFolder: boolean }): Promise<UploadTestReport> {
    if (this.upload) throw new Error('上传测速正在进行中');
    const stop = new AbortController();
    const work = this.prepared(listener.log, stop).then(needs =>
      runUploadTest({ ...needs, ...listener, includeFolder }),
    );
    this.upload = { stop, ended: work };
    return work.finally(() => {
      this.upload = undefined;
    });
  }

  /** Its results so far come as usual. */
  cancelUpload(): void {
    this.upload?.stop.abort();
  }

  async runDownload(listener: Listener<DownloadTestProgress>): Promise<DownloadTestReport> {
    const stop = new AbortController();
    const work = this.prepared(listener.log, stop).then(needs => runDownloadTest({ ...needs, ...listener }));
    const run: Run = { stop, ended: work };
    this.downloads.add(run);
    return work.finally(() => this.downloads.delete(run));
  }

  /** Also while a stopped one still cleans up. */
  get isRunning(): boolean {
    return this.runs.length > 0;
  }

  /** The account ends, or the client: no test goes on. Answers when nothing of them is left. */
  async stopAll(): Promise<void> {
    const { runs } = this;
    for (const { stop } of runs) stop.abort();
    await Promise.allSettled(runs.map(({ ended }) => ended));
  }

  /** What tests of the signed-in account have made, when the client was killed or couldn't wait for their end. */
  async removeLeftovers(): Promise<void> {
    const webapp = createNetDiagWebapp(this.needs);
    if (!webapp) return;
    for (const left of TestDir.leftBehind({ webapp, traces: this.traces })) {
      const removal = await left.remove();
      if (removal && !removal.ok) log.warn(removal.message);
    }
  }

  private get traces(): TestTraces {
    const { userData, credentials } = this.needs;
    return new TestTraces(userData, credentials.loadCredential()?.uid ?? '');
  }

  private get runs(): Run[] {
    return [...this.downloads, ...(this.upload ? [this.upload] : [])];
  }

  /** With the account of this moment, whoever signs in meanwhile. */
  private async prepared(log: DiagLog, stop: AbortController): Promise<SpeedTestNeeds> {
    const { session, config, engines, membership, logClientConfig } = this.needs;
    const needs = {
      session,
      config,
      webapp: createNetDiagWebapp(this.needs),
      traces: this.traces,
      engine: uploadEngineAdapter(engines),
      fallbackTier: tierOf(membership.get()),
      log,
      signal: stop.signal,
    };
    await logClientConfig(log);
    return needs;
  }
}
