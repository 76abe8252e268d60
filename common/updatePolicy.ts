/** What the update service says about the running version. */
export interface UpdatePolicy {
  contractVersion: number;
  /** The service's clock at its answer; all times in milliseconds since 1970. */
  serverTime: number;
  /** This version may not be used at all. */
  disabled: boolean;
  minVersion: string;
  forceUpdate: boolean;
  /** From then on, a version below the latest has expired; 0 means never. */
  expireAt: number;
  latestVersion: string;
  downloadUrl: string;
  /** Above 0, an optional update is on offer. */
  rollout: number;
  releaseNotes?: string;
  updateManifestUrl?: string;
  packageSha256?: string;
}

export type GuardDecision =
  | { kind: 'normal' }
  | { kind: 'disabled'; message: string }
  | {
      kind: 'forceUpdate' | 'expire' | 'rollout';
      targetVersion: string;
      downloadUrl: string;
      skippable: boolean;
      message: string;
    };

/** The last policy that the service gave, for times without it. */
export interface PolicyCacheRecord {
  policy: UpdatePolicy;
  /** By this machine's clock. */
  savedAt: number;
}

/** Names the running client to the update services. */
export interface VersionIdentity {
  product: string;
  version: string;
  channel: string;
  env: string;
  buildId: string;
  clientId: string;
  appId: string;
  platform: 'mac' | 'win';
  arch: string;
}
