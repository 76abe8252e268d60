import { channels } from '../../bridge/channels';
import type { Config } from '../../common/config';
import { downloadTestCases, type NetDiagKind, uploadTestCases } from '../../common/netDiag';
import type { Shell } from '../../shell/types';
import type { BridgeRegistry } from '../bridge/registry';
import type { AccountSignals } from '../signIn/AccountSignals';
import { connectivityChecks } from './connectivity/checks';
import { runConnectivityChecks } from './connectivity/runConnectivityChecks';
import type { DiagLog } from './DiagLog';
import { fetchViaSession } from './fetchViaSession';
import { addNetDiagHistory, readHistory } from './history';
import type { NetDiagWindow } from './NetDiagWindow';
import type { ReportSharing } from './report/ReportSharing';
import type { SpeedTests } from './speed/SpeedTests';
import { summarizeConnectivity, summarizeDownload, summarizeUpload } from './summaries';

interface NetDiagNeeds {
  registry: BridgeRegistry;
  shell: Pick<Shell, 'session'>;
  config: Config;
  userData: string;
  account: AccountSignals;
  netDiagWindow: NetDiagWindow;
  logClientConfig(log: DiagLog): Promise<void>;
  speedTests: SpeedTests;
  reportSharing: ReportSharing;
}

/** Serves the window of the network diagnosis. */
export function registerNetDiagHandlers(needs: NetDiagNeeds): void {
  const { registry, shell, config, userData, netDiagWindow, logClientConfig, speedTests, reportSharing } =
    needs;
  const { netdiag } = channels;

  const logOf =
    (scope: NetDiagKind): DiagLog =>
    (level, text) =>
      netDiagWindow.pushNetDiagEvent(netdiag.logEvent, { ts: Date.now(), level, text, scope });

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

  const runConnectivity = shared(() =>
    noted(
      'connectivity',
      async log => {
        await logClientConfig(log);
        return runConnectivityChecks({
          config,
          log,
          resolveProxy: url => shell.session.findProxy(url),
          fetchViaSession: url => fetchViaSession(shell.session, url),
          onProgress: progress => netDiagWindow.pushNetDiagEvent(netdiag.connectivityProgress, progress),
        });
      },
      summarizeConnectivity,
    ),
  );

  const downloadTest = () =>
    shared(() =>
      noted(
        'download',
        log =>
          speedTests.runDownload({
            log,
            onProgress: progress => netDiagWindow.pushNetDiagEvent(netdiag.downloadProgress, progress),
          }),
        summarizeDownload,
      ),
    );
  let runDownload = downloadTest();
  // The last account's test may take a moment to end. The next one's doesn't share it.
  needs.account.ended.on(() => {
    runDownload = downloadTest();
  });

  void speedTests.removeLeftovers();
  needs.account.began.on(() => void speedTests.removeLeftovers());

  registry.handle(netdiag.open, () => netDiagWindow.openNetworkDiagWindow());
  registry.handle(netdiag.plan, () => ({
    target: config.netdiag.target,
    checks: connectivityChecks.map(({ id, category, label, desc }) => ({ id, category, label, desc })),
  }));
  registry.handle(netdiag.uploadPlan, () => [...uploadTestCases]);
  registry.handle(netdiag.downloadPlan, () => [...downloadTestCases]);
  registry.handle(netdiag.runConnectivity, runConnectivity);
  registry.handle(netdiag.runUpload, (_page, options) =>
    noted(
      'upload',
      log =>
        speedTests.runUpload({
          includeFolder: Object(options).includeFolder === true,
          log,
          onProgress: progress => netDiagWindow.pushNetDiagEvent(netdiag.uploadProgress, progress),
        }),
      summarizeUpload,
    ),
  );
  registry.handle(netdiag.cancelUpload, () => speedTests.cancelUpload());
  registry.handle(netdiag.runDownload, () => runDownload());
  registry.handle(netdiag.shareReport, (_page, reports) =>
    reportSharing.share(Object(reports), logOf('connectivity')),
  );
  registry.handle(netdiag.history, () => readHistory(userData));
}

/** Whoever asks while the work is under way gets the same answer: two runs at once would disturb each other. */
function shared<Answer>(work: () => Promise<Answer>): () => Promise<Answer> {
  let running: Promise<Answer> | undefined;
  return () => {
    running ??= work().finally(() => {
      running = undefined;
    });
    return running;
  };
}
