import type { Channel } from '../../bridge/channel';
import { channels } from '../../bridge/channels';
import type { Config } from '../../common/config';
import { downloadTestCases, type NetDiagKind, type NetDiagRun, uploadTestCases } from '../../common/netDiag';
import type { Shell } from '../../shell/types';
import type { BridgeRegistry } from '../bridge/registry';
import type { AccountSignals } from '../signIn/AccountSignals';
import type { SingleWindow } from '../windows/SingleWindow';
import { connectivityChecks } from './connectivity/checks';
import { runConnectivityChecks } from './connectivity/runConnectivityChecks';
import type { DiagLog } from './DiagLog';
import { DiagRuns, type TellWindow } from './DiagRuns';
import { fetchViaSession } from './fetchViaSession';
import { addNetDiagHistory, readHistory } from './history';
import type { ReportSharing } from './report/ReportSharing';
import type { SpeedTests } from './speed/SpeedTests';
import { summarizeConnectivity, summarizeDownload, summarizeUpload } from './summaries';

interface NetDiagNeeds {
  registry: BridgeRegistry;
  shell: Pick<Shell, 'session'>;
  config: Config;
  userData: string;
  account: AccountSignals;
  netDiagWindow: SingleWindow;
  logClientConfig(log: DiagLog): Promise<void>;
  speedTests: SpeedTests;
  reportSharing: ReportSharing;
}

/** Serves the window of the network diagnosis. */
export function registerNetDiagHandlers(needs: NetDiagNeeds): void {
  const { registry, shell, config, userData, netDiagWindow, logClientConfig, speedTests, reportSharing } =
    needs;
  const { netdiag } = channels;
  const runs = new DiagRuns();

  const logOf =
    (scope: NetDiagKind, tell: TellWindow = push => push()): DiagLog =>
    (level, text) => {
      const event = { ts: Date.now(), level, text, scope };
      tell(() => netDiagWindow.push(netdiag.logEvent, event));
    };

  /** Runs also when nobody listens any more; the history tells what came out. */
  const start = <
    Progress extends { result?: object },
    Report extends { startedAt: number; finishedAt: number },
  >(
    run: NetDiagRun,
    channel: Channel<'push', [progress: Progress]>,
    work: (listener: { log: DiagLog; onProgress(progress: Progress): void }) => Promise<Report>,
    summarize: (report: Report) => string,
  ) =>
    runs.start(run, async tell => {
      const { kind } = run;
      const report = await work({
        log: logOf(kind, tell),
        onProgress: progress =>
          tell(() => netDiagWindow.push(channel, progress), 'liveBps' in Object(progress.result)),
      });
      const { startedAt, finishedAt } = report;
      const id = `${kind[0]}-${startedAt}`;
      addNetDiagHistory(userData, { id, kind, startedAt, finishedAt, summary: summarize(report) });
      return report;
    });

  /** Also one that still waits for its turn. */
  const stopTest = async () => {
    await runs.begun();
    await speedTests.stopAll();
  };

  needs.account.ended.on(() => {
    runs.endAccount();
    void stopTest();
  });
  void speedTests.removeLeftovers();
  needs.account.began.on(() => void speedTests.removeLeftovers());

  registry.handle(netdiag.open, () => void netDiagWindow.open());
  registry.handle(netdiag.plan, () => ({
    target: config.netdiag.target,
    checks: connectivityChecks.map(({ id, category, label, desc }) => ({ id, category, label, desc })),
  }));
  registry.handle(netdiag.uploadPlan, () => [...uploadTestCases]);
  registry.handle(netdiag.downloadPlan, () => [...downloadTestCases]);
  registry.handle(netdiag.runConnectivity, () =>
    start(
      { kind: 'connectivity', includeFolder: false },
      netdiag.connectivityProgress,
      async listener => {
        await logClientConfig(listener.log);
        return runConnectivityChecks({
          ...listener,
          config,
          resolveProxy: url => shell.session.findProxy(url),
          fetchViaSession: url => fetchViaSession(shell.session, url),
        });
      },
      summarizeConnectivity,
    ),
  );
  registry.handle(netdiag.runUpload, (_page, options) => {
    const includeFolder = Object(options).includeFolder === true;
    return start(
      { kind: 'upload', includeFolder },
      netdiag.uploadProgress,
      listener => speedTests.runUpload({ ...listener, includeFolder }),
      summarizeUpload,
    );
  });
  registry.handle(netdiag.runDownload, () =>
    start(
      { kind: 'download', includeFolder: false },
      netdiag.downloadProgress,
      listener => speedTests.runDownload(listener),
      summarizeDownload,
    ),
  );
  registry.handle(netdiag.running, () => runs.running);
  // Their results so far come as usual.
  registry.handle(netdiag.cancelUpload, () => void stopTest());
  registry.handle(netdiag.cancelDownload, () => void stopTest());
  registry.handle(netdiag.shareReport, (_page, reports) =>
    reportSharing.share(Object(reports), logOf('connectivity')),
  );
  registry.handle(netdiag.history, () => readHistory(userData));
}
