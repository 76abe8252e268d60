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
  private readonly runs = new Set<Run>();

  constructor(private readonly needs: SpeedTestsNeeds) {}

  runUpload({
    includeFolder,
    ...listener
  }: Listener<UploadTestProgress> & { includeFolder: boolean }): Promise<UploadTestReport> {
    return this.run(listener.log, needs => runUploadTest({ ...needs, ...listener, includeFolder }));
  }

  runDownload(listener: Listener<DownloadTestProgress>): Promise<DownloadTestReport> {
    return this.run(listener.log, needs => runDownloadTest({ ...needs, ...listener }));
  }

  /** Also while a stopped one still cleans up. */
  get isRunning(): boolean {
    return this.runs.size > 0;
  }

  /** Answers when nothing of them is left. */
  async stopAll(): Promise<void> {
    const runs = [...this.runs];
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

  private run<Report>(log: DiagLog, work: (needs: SpeedTestNeeds) => Promise<Report>): Promise<Report> {
    const stop = new AbortController();
    const report = this.prepared(log, stop).then(work);
    const run = { stop, ended: report };
    this.runs.add(run);
    return report.finally(() => this.runs.delete(run));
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
