import type { Config } from '../../common/config';
import type { GuardDecision, UpdatePolicy, VersionIdentity } from '../../common/updatePolicy';
import { VersionGuard } from '../../common/version/VersionGuard';
import type { Shell } from '../../shell/types';
import type { CredentialStore } from '../account/CredentialStore';
import type { DeviceIdStore } from '../account/DeviceIdStore';
import { createMainLogger } from '../log/logger';
import { fetchUpdatePolicy, type PolicyMode } from './fetchUpdatePolicy';
import { updatePolicyMock } from './updatePolicyMock';
import type { VersionFolder } from './VersionFolder';

const log = createMainLogger('versionGuardGlue');

export interface GuardRun {
  mode?: PolicyMode;
  /** The last policy won't do, and the run fails without the service. */
  requireFreshPolicy?: boolean;
  onRequestStarted?(): void;
}

export type RunVersionGuard = (run?: GuardRun) => Promise<GuardDecision>;

interface GuardNeeds {
  shell: Pick<Shell, 'app' | 'session'>;
  config: Config;
  credentials: CredentialStore;
  deviceId: DeviceIdStore;
  versionFolder: VersionFolder;
}

/** Asks the update-policy service anew at each run. */
export function createVersionGuard(needs: GuardNeeds): RunVersionGuard {
  return async ({ mode = 'push', requireFreshPolicy = false, onRequestStarted } = {}) => {
    const identity = buildHostVersionIdentity(needs.shell.app.version);
    log.info('[versionGuardGlue] 检查更新 identity:', JSON.stringify(identity));
    const guard = new VersionGuard({
      fetchPolicy: () => fetchHostPolicy(identity, mode, needs, onRequestStarted),
      readCachedPolicy: () => needs.versionFolder.readPolicyCache(),
      versionIdentity: identity,
      onFetchError: error => log.warn('[versionGuardGlue] 在线策略拉取失败:', (error as Error).message),
    });
    const decision = await guard.execute({ allowCachedPolicy: !requireFreshPolicy });
    log.info('[versionGuardGlue] Guard decision:', decision.kind, JSON.stringify(decision));
    return decision;
  };
}

export const buildHostVersionIdentity = (version: string): VersionIdentity => ({
  product: 'harbel',
  version,
  channel: 'stable',
  env: 'PRODUCTION',
  buildId: 'dev',
  clientId: 'official',
  appId: 'com.valdren.mac.harbel',
  // The service knows no third.
  platform: process.platform === 'darwin' ? 'mac' : 'win',
  arch: process.arch === 'arm64' ? 'arm64' : 'x64',
});

async function fetchHostPolicy(
  identity: VersionIdentity,
  mode: PolicyMode,
  { shell, config, credentials, deviceId, versionFolder }: GuardNeeds,
  onRequestStarted?: () => void,
): Promise<UpdatePolicy> {
  const scenario = process.env.HARBEL_UPDATE_MOCK_SCENARIO;
  let policy: UpdatePolicy;
  if (scenario?.trim()) {
    log.info('[versionGuardGlue] mock policy 场景:', scenario);
    const { mac, other } = config.releaseFolders;
    policy = updatePolicyMock(identity.version, scenario, {
      downloadUrl: identity.platform === 'mac' ? mac : other,
    });
  } else {
    const { uid, uidKey } = credentials.loadCredential() ?? {};
    policy = await fetchUpdatePolicy({
      baseUrl: config.updatePolicyAddress,
      appKey: config.updatePolicyAppKey,
      identity,
      deviceId: deviceId.loadOrCreateDeviceId(),
      mode,
      credential: uid === undefined ? undefined : { uid, uidKey },
      session: shell.session,
      onRequestStarted,
      log,
    });
  }
  versionFolder.writePolicyCache(policy);
  return policy;
}
