import type { PolicyCacheRecord, UpdatePolicy, VersionIdentity } from '../../common/updatePolicy';
import { buildPolicyQuery, policyCacheKey } from '../foundation/helpers/versionContract';
import type { PlatformStorage } from '../foundation/platform/PlatformAdapter';
import type { AppStore } from '../foundation/store/appState';
import type { SignedVersionRequest } from './SignedVersionRequest';
import { VersionPolicyError } from './versionErrors';
import { versionActions } from './versionSlice';

interface PolicyNeeds {
  request: SignedVersionRequest;
  identity: VersionIdentity;
  getDeviceId(): string;
  /** Empty without an account. */
  getAccountId(): Promise<string>;
  storage: PlatformStorage;
  dispatch: AppStore['dispatch'];
}

/** Asks which version this client should run, and keeps the answer. */
export class VersionPolicyService {
  constructor(private readonly needs: PolicyNeeds) {}

  async fetchPolicy(): Promise<UpdatePolicy> {
    const { request, identity, getDeviceId, getAccountId, dispatch } = this.needs;
    dispatch(versionActions.policyLoadStarted());
    try {
      const { accountId, ...query } = buildPolicyQuery(identity, getDeviceId(), await getAccountId());
      const policy = await request.get<UpdatePolicy>('/client/version/policy', {
        ...query,
        platform: identity.platform,
        arch: identity.arch,
        kind: 'update',
        mode: 'check',
        currentBuildRunId: identity.buildId,
        ...(accountId && { accountId }),
      });
      dispatch(versionActions.policyLoadSucceeded(policy));
      this.persistPolicy(policy);
      return policy;
    } catch (error) {
      dispatch(versionActions.policyLoadFailed());
      throw new VersionPolicyError(error);
    }
  }

  readCachedPolicy(): PolicyCacheRecord | undefined {
    try {
      return JSON.parse(this.needs.storage.getString(policyCacheKey) ?? '') ?? undefined;
    } catch {
      return undefined;
    }
  }

  persistPolicy(policy: UpdatePolicy): void {
    const record: PolicyCacheRecord = { policy, savedAt: Date.now() };
    this.needs.storage.setString(policyCacheKey, JSON.stringify(record));
  }
}
