import type { Reporter } from '../../common/telemetry/reporter';
import type { ShellPage } from '../../shell/types';
import type { CredentialStore } from '../account/CredentialStore';
import type { StartupTrace } from '../lifecycle/StartupTrace';
import { createMainLogger } from '../log/logger';
import type { Monitor } from './Monitor';

const log = createMainLogger('main');

/** Starts the monitor once, when the first window is painted: it must not slow that down. */
export class MonitorStart {
  private started = false;

  constructor(
    private readonly needs: {
      monitor: Monitor;
      credentials: CredentialStore;
      trace: StartupTrace;
      isQuitting(): boolean;
      connect(uid: string): Reporter;
    },
  ) {}

  async startMonitorOnce(): Promise<void> {
    if (this.started) return;
    this.started = true;
    const { monitor, credentials, trace, isQuitting, connect } = this.needs;
    if (isQuitting()) return;
    try {
      await trace.timeStartupStep('monitor-ready', () =>
        monitor.startMonitor(credentials.loadCredential()?.uid, connect),
      );
    } catch (error) {
      log.error('[bootstrap] setupMonitor failed:', error);
    }
  }

  /** One second after the page's first paint, and after five seconds in any case. */
  scheduleMonitorStart(page?: ShellPage): void {
    const start = () => void this.startMonitorOnce();
    setTimeout(start, 5000);
    page?.loaded.once(async () => {
      await page.painted().catch(() => {});
      setTimeout(start, 1000);
    });
  }
}
