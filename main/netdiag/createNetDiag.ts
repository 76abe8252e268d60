import type { Config } from '../../common/config';
import type { Shell } from '../../shell/types';
import type { CredentialStore } from '../account/CredentialStore';
import type { BridgeRegistry } from '../bridge/registry';
import type { WebRequestProxy } from '../network/WebRequestProxy';
import type { SettingsStore } from '../settings/SettingsStore';
import type { AccountSignals } from '../signIn/AccountSignals';
import type { TransferMembership } from '../transfer/TransferMembership';
import type { TransferSdkManager } from '../transfer/TransferSdkManager';
import type { SingleWindow } from '../windows/SingleWindow';
import type { DiagLog } from './DiagLog';
import { logClientConfig } from './logClientConfig';
import { registerNetDiagHandlers } from './netDiagHandlers';
import { ReportSharing } from './report/ReportSharing';
import { SpeedTests } from './speed/SpeedTests';

interface NetDiagRoomNeeds {
  shell: Shell;
  config: Config;
  settings: SettingsStore;
  credentials: CredentialStore;
  webRequests: WebRequestProxy;
  engines: TransferSdkManager;
  membership: TransferMembership;
  userData: string;
  registry: BridgeRegistry;
  account: AccountSignals;
}

/** Joins what runs for the network diagnosis. */
export function createNetDiag(needs: NetDiagRoomNeeds) {
  const shared = {
    ...needs,
    session: needs.shell.session,
    logClientConfig: (log: DiagLog) =>
      logClientConfig({ ...needs, siteAddress: needs.config.siteAddress }, log),
  };
  const speedTests = new SpeedTests(shared);
  const reportSharing = new ReportSharing(shared);
  return {
    speedTests,
    serve: (netDiagWindow: SingleWindow) =>
      registerNetDiagHandlers({ ...shared, speedTests, reportSharing, netDiagWindow }),
  };
}
