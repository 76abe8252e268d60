import type { Config } from '../config';

/** Where pages send reports. */
export const collectorsOf = ({ telemetryAddress, crashReportAddress, pageCollectors }: Config): string[] =>
  [telemetryAddress, crashReportAddress, pageCollectors.oa.url].filter(Boolean);
