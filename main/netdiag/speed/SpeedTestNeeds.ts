import type { Config } from '../../../common/config';
import type { AccountTier } from '../../../common/netDiag';
import type { ShellSession } from '../../../shell/types';
import type { Webapp } from '../cloud';
import type { DiagLog } from '../DiagLog';
import type { UploadEngineAdapter } from '../engine';
import type { TestTraces } from './TestTraces';

/** What one run of a speed test works with. */
export interface SpeedTestNeeds {
  session: Pick<ShellSession, 'count'>;
  config: Pick<Config, 'siteAddress' | 'netdiag'>;
  /** Null without an account. */
  webapp: Webapp | null;
  traces: TestTraces;
  engine: UploadEngineAdapter;
  /** Until the service has told. */
  fallbackTier: AccountTier;
  log: DiagLog;
  /** Ends the test; what it has made is removed all the same. */
  signal: AbortSignal;
}
