/** Which versions are offered to whom, as it is published. */
export interface VersionPolicyDocument {
  schemaVersion: 2;
  /**
   * Has to rise when a document is replaced; the same number again is refused.
   */
  policyRevision: number;
  product: string;
  client: string;
  businessEnv: string;
  publicationId: string;
  /** Holds every new offer. */
  pauseNewOffers: boolean;
  offerLifetimeSeconds: number;
  /**
   * Keyed by artifactId, which is how rules and defaults refer to an artifact.
   */
  artifacts: Record<string, UpdateArtifact>;
  /**
   * The key is the name by which a request asks for its channel.
   */
  distributionChannels: Record<string, DistributionChannel>;
}

export interface DistributionChannel {
  enabled: boolean;
  targets: Record<string, DistributionTarget>;
}

export interface UpdateArtifact {
  artifactId: string;
  kind: 'update';
  buildRunId: string;
  packageRevision: string;
  distributionChannel: string;
  buildTrack: string;
  platform: string;
  arch: string;
  format: string;
  /**
   * Decides whether the artifact is newer than what a client has; displayVersion takes no part in
   * that.
   */
  installationVersion: string;
  displayVersion: string;
  /**
   * Must be in lower case: a document with upper-case digits is refused.
   */
  sha256: string;
  manifestSha256: string;
  sizeBytes: number;
  downloadUrl: string;
  manifestUrl: string;
}

export interface DistributionTarget {
  platform: string;
  arch: string;
  buildTrack: string;
  enabled: boolean;
  pauseNewOffers: boolean;
  minimumInstallablePolicyRevision: number;
  /** Ids of artifacts. */
  defaults: { check: string | null; push: string | null };
  /**
   * Their order doesn't matter, since decide sorts by priority, but two rules of a target may not
   * share one.
   */
  rollouts: RolloutRule[];
}

/**
 * A client asks with check or push. force appears only in rules, answers both and makes the offer
 * mandatory.
 */
export type RolloutMode = 'check' | 'push' | 'force';

export interface RolloutRule {
  id: string;
  state: 'active' | 'paused' | 'completed' | 'revoked';
  /** The highest wins. */
  priority: number;
  /**
   * Hashed together with the device id. Another salt would deal devices into other buckets, so a
   * replacement that changes it is refused.
   */
  salt: string;
  /** Of 10000 buckets; the end is exclusive. */
  bucketStart: number;
  /**
   * From 0 to 500 reaches about 5 percent of devices, and from 0 to 10_000 all of them.
   */
  bucketEnd: number;
  modes: RolloutMode[];
  retainUntil: number;
  /**
   * Exclusive: a client that already has this version isn't matched.
   */
  belowVersion?: string;
  fromBuildIds?: string[];
  artifactId: string;
  baselineArtifactId: string;
  retainedArtifactIds: string[];
}

/**
 * Up to 80 characters, without slashes or dots, so each part of a delivery key stays a single path
 * segment.
 */
const identifier = /^[\dA-Za-z][\w-]{0,79}$/;

export const isIdentifier = (value: unknown): value is string =>
  typeof value === 'string' && identifier.test(value);

/** Under which a product's document is stored. */
export function deliveryKey(product: string, client: string, businessEnv: string): string {
  if (![product, client, businessEnv].every(isIdentifier)) throw new Error('invalid policy identity');
  return `version/update2/${product}/${client}/${businessEnv}`;
}
