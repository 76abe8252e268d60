import { channels } from '../../bridge/channels';
import type { Config } from '../../common/config';
import { downloadTestCases, type NetDiagKind, uploadTestCases } from '../../common/netDiag';
import type { Shell } from '../../shell/types';
import type { BridgeRegistry } from '../bridge/registry';
import type { AccountSignals } from '../signIn/AccountSignals';
import type { SingleWindow } from '../windows/SingleWindow';
import { connectivityChecks } from './connectivity/checks';
import { runConnectivityChecks } from './connectivity/runConnectivityChecks';
import type { DiagLog } from './DiagLog';
import { DiagRuns } from './DiagRuns';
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
    (scope: NetDiagKind): DiagLog =>
    (level, text) =>
      netDiagWindow.push(netdiag.logEvent, { ts: Date.now(), level, text, scope });

  /** Runs also when nobody listens any more; the history tells what came out. */
  async function noted<Report extends { startedAt: number; finishedAt: number }>(
    kind: NetDiagKind,
    run: (log: DiagLog) => Promise<Report>,
    summarize: (report: Report) => string,
  ): Promise<Report> {
    const report = await run(logOf(kind));
    const { startedAt, finishedAt } = report;
    const id = `${kind[0]}-${startedAt}`;
    addNetDiagHistory(userData, { id, kind, startedAt, finishedAt, summary: summarize(report) });
    return report;
  }

  const runConnectivity = () =>
    noted(
      'connectivity',
      async log => {
        await logClientConfig(log);
        return runConnectivityChecks({
          config,
          log,
          resolveProxy: url => shell.session.findProxy(url),
          fetchViaSession: url => fetchViaSession(shell.session, url),
          onProgress: progress => netDiagWindow.push(netdiag.connectivityProgress, progress),
        });
      },
      summarizeConnectivity,
    );

  const runUpload = (options: unknown) =>
    noted(
      'upload',
      log =>
        speedTests.runUpload({
          includeFolder: Object(options).includeFolder === true,
          log,
          onProgress: progress => netDiagWindow.push(netdiag.uploadProgress, progress),
        }),
      summarizeUpload,
    );

  const runDownload = () =>
    noted(
      'download',
      log =>
        speedTests.runDownload({
          log,
          onProgress: progress => netDiagWindow.push(netdiag.downloadProgress, progress),
        }),
      summarizeDownload,
    );

  needs.account.ended.on(() => runs.endAccount());
  void speedTests.removeLeftovers();
  needs.account.began.on(() => void speedTests.removeLeftovers());

  registry.handle(netdiag.open, () => void netDiagWindow.open());
  registry.handle(netdiag.plan, () => ({
    target: config.netdiag.target,
    checks: connectivityChecks.map(({ id, category, label, desc }) => ({ id, category, label, desc })),
  }));
  registry.handle(netdiag.uploadPlan, () => [...uploadTestCases]);
  registry.handle(netdiag.downloadPlan, () => [...downloadTestCases]);
  registry.handle(netdiag.runConnectivity, () => runs.start('connectivity', runConnectivity));
  registry.handle(netdiag.runUpload, (_page, options) => runs.start('upload', () => runUpload(options)));
  registry.handle(netdiag.runDownload, () => runs.start('download', runDownload));
  registry.handle(netdiag.running, () => runs.kind);
  // Their results so far come as usual.
  registry.handle(netdiag.cancelUpload, () => void speedTests.stopAll());
  registry.handle(netdiag.cancelDownload, () => void speedTests.stopAll());
  registry.handle(netdiag.shareReport, (_page, reports) =>
    reportSharing.share(Object(reports), logOf('connectivity')),
  );
  registry.handle(netdiag.history, () => readHistory(userData));
}
