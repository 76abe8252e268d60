import type { GuardDecision, PolicyCacheRecord, UpdatePolicy, VersionIdentity } from '../updatePolicy';
import { isOlderVersion } from './installationVersion';

const dayMs = 24 * 60 * 60 * 1000;

/** How long a kept policy may stand in for the service; elsewhere for ever. */
const offlineGraceByEnv: Record<string, number | undefined> = {
  PRODUCTION: 7 * dayMs,
  STAGING: 3 * dayMs,
  CANARY: 3 * dayMs,
};

interface GuardNeeds {
  fetchPolicy(): Promise<UpdatePolicy>;
  readCachedPolicy(): PolicyCacheRecord | undefined | Promise<PolicyCacheRecord | undefined>;
  versionIdentity: Pick<VersionIdentity, 'version' | 'env'>;
  onFetchError?(error: unknown): void;
}

/** Says whether this version may be used, and which one should take its place. */
export class VersionGuard {
  constructor(private readonly needs: GuardNeeds) {}

  async execute({ allowCachedPolicy }: { allowCachedPolicy: boolean }): Promise<GuardDecision> {
    let policy: UpdatePolicy;
    try {
      policy = await this.needs.fetchPolicy();
    } catch (error) {
      this.needs.onFetchError?.(error);
      if (!allowCachedPolicy) throw error;
      return this.evaluateOfflineGrace();
    }
    return this.evaluatePolicy(policy, policy.serverTime);
  }

  evaluatePolicy(policy: UpdatePolicy, now: number): GuardDecision {
    const { latestVersion, downloadUrl, expireAt } = policy;
    const { version } = this.needs.versionIdentity;
    if (policy.disabled) return { kind: 'disabled', message: '服务已停服，请稍后重试' };
    if (!isOlderVersion(version, latestVersion)) return { kind: 'normal' };
    const target = { targetVersion: latestVersion, downloadUrl };
    const must = { ...target, skippable: false };
    if (isOlderVersion(version, policy.minVersion)) {
      return { kind: 'forceUpdate', ...must, message: `当前版本过低，请升级到 ${latestVersion}` };
    }
    if (expireAt > 0 && now > expireAt) return { kind: 'expire', ...must, message: '当前版本已过期，请升级' };
    if (policy.forceUpdate) return { kind: 'forceUpdate', ...must, message: `请升级到 ${latestVersion}` };
    if (policy.rollout > 0) {
      return { kind: 'rollout', ...target, skippable: true, message: `发现新版本 ${latestVersion}` };
    }
    return { kind: 'normal' };
  }

  /** The kept policy is judged by the service's time that it carried: the machine's clock may be wrong. */
  async evaluateOfflineGrace(): Promise<GuardDecision> {
    const cached = await this.needs.readCachedPolicy();
    if (!cached) return { kind: 'normal' };
    const { policy, savedAt } = cached;
    const { version, env } = this.needs.versionIdentity;
    if (Date.now() - savedAt <= (offlineGraceByEnv[env] ?? Infinity)) {
      return this.evaluatePolicy(policy, policy.serverTime);
    }
    if (!isOlderVersion(version, policy.latestVersion)) return { kind: 'normal' };
    return {
      kind: 'expire',
      targetVersion: policy.latestVersion,
      downloadUrl: policy.downloadUrl,
      skippable: false,
      message: '无法连接服务器，且已超过离线宽限期',
    };
  }
}

export type MandatoryDecision = Extract<GuardDecision, { targetVersion: string }> & { skippable: false };

export const isMandatoryDecision = (decision: GuardDecision): decision is MandatoryDecision =>
  decision.kind === 'forceUpdate' || (decision.kind === 'expire' && !decision.skippable);
