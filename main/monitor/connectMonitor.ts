import type { Config } from '../../common/config';
import { withoutPrivateTrail } from '../../common/telemetry/cleanText';
import type { ReportRecord } from '../../common/telemetry/reportBody';
import { Reporter } from '../../common/telemetry/reporter';
import type { Shell } from '../../shell/types';
import { isDevelopment } from '../log/development';

export interface CollectorNeeds {
  shell: Pick<Shell, 'app' | 'session'>;
  config: Pick<Config, 'crashReportAddress' | 'crashReportProduct' | 'crashReportAppKey'>;
  /** The folder of the built application: what lies in it may be named. */
  application: string;
}

const longestMs = 5000;

/** Sends what the host reports, as the account's proxy wants it and without anybody's cookies. */
export function connectMonitor(uid: string, needs: CollectorNeeds): Reporter {
  const { shell, config, application } = needs;
  const { crashReportAddress: url, crashReportProduct: id, crashReportAppKey: appKey } = config;
  const clean = (record: ReportRecord) =>
    Object.fromEntries(
      Object.entries(record).map(([name, value]) => [
        name,
        typeof value === 'string' ? withoutPrivateTrail(value, application) : value,
      ]),
    ) as ReportRecord;
  return new Reporter(
    {
      id,
      appKey,
      hostUrl: { url },
      uid,
      env: isDevelopment ? 'development' : 'production',
      extField: { appVersion: shell.app.version },
      onBeforeSend: records => records.map(clean),
    },
    {
      async post(address, body) {
        if (!url) return;
        const headers = { 'content-type': 'text/plain;charset=UTF-8' };
        const signal = AbortSignal.timeout(longestMs);
        const sent = { url: address, method: 'POST', headers, cookie: null, body, signal };
        const { status } = await shell.session.request({ ...sent, onlyHead: true });
        if (status >= 400) throw new Error(`The collector answered ${status}`);
      },
      later(work, ms) {
        const timer = setTimeout(work, ms).unref();
        return () => clearTimeout(timer);
      },
    },
  );
}
