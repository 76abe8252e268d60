import type { ShellPage } from '../../shell/types';
import type { CredentialStore } from '../account/CredentialStore';
import type { GracefulQuit } from '../lifecycle/GracefulQuit';
import type { StartupTrace } from '../lifecycle/StartupTrace';
import { createMainLogger } from '../log/logger';
import { type CollectorNeeds, connectMonitor } from './connectMonitor';
import type { Monitor } from './Monitor';

const log = createMainLogger('main');

/** Starts the monitor once, when the first window is painted: it must not slow that down. */
export class MonitorStart {
  private started = false;

  constructor(
    private readonly needs: CollectorNeeds & {
      monitor: Monitor;
      credentials: CredentialStore;
      trace: StartupTrace;
      quit: Pick<GracefulQuit, 'isQuitting'>;
    },
  ) {}

  async startMonitorOnce(): Promise<void> {
    if (this.started) return;
    this.started = true;
    const { monitor, credentials, trace, quit } = this.needs;
    if (quit.isQuitting()) return;
    try {
      await trace.timeStartupStep('monitor-ready', () =>
        monitor.startMonitor(credentials.loadCredential()?.uid, uid => connectMonitor(uid, this.needs)),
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
