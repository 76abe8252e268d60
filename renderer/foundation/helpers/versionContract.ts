import type { VersionIdentity } from '../../../common/updatePolicy';
import type { PlatformAdapter } from '../platform/PlatformAdapter';

export const buildVersionContract = ({ app, os }: Pick<PlatformAdapter, 'app' | 'os'>): VersionIdentity => ({
  product: 'harbel',
  version: app.getVersion(),
  channel: 'stable',
  env: 'PRODUCTION',
  buildId: 'dev',
  clientId: 'official',
  appId: app.getAppId(),
  // The services know no third.
  platform: os.platform === 'mac' ? 'mac' : 'win',
  arch: os.arch,
});

/** What is told with a report of the running version. */
export const buildVersionReport = (identity: VersionIdentity, deviceId: string, accountId: string) => ({
  ...identity,
  deviceId,
  accountId,
});

/** What a request for the update policy tells of the client. */
export function buildPolicyQuery(identity: VersionIdentity, deviceId: string, accountId: string) {
  const { product, version, channel, env, clientId } = identity;
  return { product, version, channel, env, clientId, deviceId, accountId };
}

/** Where pages keep the last update policy. */
export const policyCacheKey = 'version.policyCache';
