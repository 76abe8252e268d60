import type { VersionIdentity } from '../../common/updatePolicy';
import { buildVersionReport } from '../foundation/helpers/versionContract';
import type { AppStore } from '../foundation/store/appState';
import type { SignedVersionRequest } from './SignedVersionRequest';
import { VersionReportError } from './versionErrors';
import { versionActions } from './versionSlice';

const firstReportMs = 5000;
const nextReportMs = 4 * 60 * 60 * 1000;
const waitsMs = [1000, 2000, 4000, 8000, 16_000];

interface ReporterNeeds {
  request: SignedVersionRequest;
  identity: VersionIdentity;
  getDeviceId(): string;
  /** Empty without an account. */
  getAccountId(): Promise<string>;
  dispatch: AppStore['dispatch'];
}

/** Tells the service now and then which version runs here. */
export class VersionReporter {
  private first?: ReturnType<typeof setTimeout>;
  private next?: ReturnType<typeof setInterval>;

  constructor(private readonly needs: ReporterNeeds) {}

  start(): void {
    this.stop();
    this.first = setTimeout(() => void this.reportOnce(), firstReportMs);
    this.next = setInterval(() => void this.reportOnce(), nextReportMs);
  }

  stop(): void {
    clearTimeout(this.first);
    clearInterval(this.next);
  }

  async reportOnce(): Promise<void> {
    const { identity, getDeviceId, getAccountId, dispatch } = this.needs;
    dispatch(versionActions.reportStarted());
    try {
      await this.reportWithRetry(buildVersionReport(identity, getDeviceId(), await getAccountId()));
      dispatch(versionActions.reportSucceeded(Date.now()));
    } catch (error) {
      dispatch(versionActions.reportFailed());
      console.warn('[VersionReporter] 上报重试耗尽，静默失败', error);
    }
  }

  async reportWithRetry(payload: object): Promise<void> {
    for (let attempt = 0; ; attempt++) {
      try {
        await this.needs.request.post('/client/version/report', payload);
        return;
      } catch (error) {
        const waitMs = waitsMs[attempt];
        if (waitMs === undefined) throw new VersionReportError(error);
        await new Promise(resolve => setTimeout(resolve, waitMs));
      }
    }
  }
}
