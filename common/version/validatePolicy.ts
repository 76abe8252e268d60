import { isSecureAddress } from '../hosts';
import { type Fields, isRecord } from '../isRecord';
import { isInstallationVersion } from './installationVersion';
import { deliveryKey, isIdentifier, type VersionPolicyDocument } from './policyDocument';

const usualBudget = 262_144;

/** Answers the document, or throws at the first rule that it breaks. */
export function validatePolicy(
  document: unknown,
  trustedHosts: string[],
  byteBudget = usualBudget,
): VersionPolicyDocument {
  if (!isRecord(document)) throw new Error('policy must be an object');
  check(
    new TextEncoder().encode(JSON.stringify(document)).length <= byteBudget,
    'policy exceeds byte budget',
  );
  const { policyRevision, product, client, businessEnv, artifacts, distributionChannels } = document;
  check(document.schemaVersion === 2 && isWhole(policyRevision, 1), 'invalid revision');
  deliveryKey(product as string, client as string, businessEnv as string);
  check(isFullText(document.publicationId), 'publication required');
  check(isBoolean(document.pauseNewOffers), 'pause flag required');
  check(isWhole(document.offerLifetimeSeconds, 1, 86_400), 'invalid offer lifetime');
  if (!isRecord(artifacts) || !isRecord(distributionChannels)) {
    throw new Error('catalog and channels required');
  }
  const isSmall = Object.keys(artifacts).length <= 256 && Object.keys(distributionChannels).length <= 32;
  check(isSmall, 'catalog capacity exceeded');
  for (const [id, artifact] of Object.entries(artifacts)) checkArtifact(id, artifact, trustedHosts);

  const referenced = new Set<string>();
  for (const [id, channel] of Object.entries(distributionChannels)) {
    checkChannel(id, channel, { artifacts, policyRevision: policyRevision as number, referenced });
  }
  check(
    Object.keys(artifacts).every(id => referenced.has(id)),
    'unreferenced artifact: retain through an explicit rollout',
  );
  return document as unknown as VersionPolicyDocument;
}

/** An address without a name, password or fragment, at exactly one of the hosts. */
export function trustedUrl(value: unknown, hosts: string[]): boolean {
  if (typeof value !== 'string') return false;
  try {
    const url = new URL(value);
    return (
      isSecureAddress(url) && !url.username && !url.password && !url.hash && hosts.includes(url.hostname)
    );
  } catch {
    return false;
  }
}

function checkArtifact(id: string, artifact: unknown, hosts: string[]): void {
  if (!isRecord(artifact) || !isIdentifier(id) || artifact.artifactId !== id || artifact.kind !== 'update') {
    throw new Error('invalid artifact');
  }
  const identifiers = [
    'buildRunId',
    'packageRevision',
    'distributionChannel',
    'buildTrack',
    'platform',
    'arch',
    'format',
  ];
  for (const field of identifiers) check(isIdentifier(artifact[field]), `invalid artifact ${field}`);
  const { installationVersion, displayVersion } = artifact;
  check(
    isInstallationVersion(installationVersion) && typeof displayVersion === 'string',
    'invalid artifact version',
  );
  check(isDigest(artifact.sha256) && isDigest(artifact.manifestSha256), 'artifact digests required');
  check(isWhole(artifact.sizeBytes, 1), 'artifact size required');
  const isTrusted = [artifact.downloadUrl, artifact.manifestUrl].every(url => trustedUrl(url, hosts));
  check(isTrusted, 'untrusted artifact URL');
}

interface Catalog {
  artifacts: Fields;
  policyRevision: number;
  /** Filled on the way. */
  referenced: Set<string>;
}

function checkChannel(id: string, channel: unknown, catalog: Catalog): void {
  if (!isIdentifier(id) || !isRecord(channel) || !isBoolean(channel.enabled) || !isRecord(channel.targets)) {
    throw new Error('invalid channel');
  }
  const targets = Object.values(channel.targets);
  check(targets.length <= 32, 'target capacity exceeded');
  const selectors = new Set<string>();
  for (const target of targets) {
    if (!isRecord(target) || !isBoolean(target.enabled) || !isBoolean(target.pauseNewOffers)) {
      throw new Error('invalid target');
    }
    const selector = [target.platform, target.arch, target.buildTrack];
    check(selector.every(isIdentifier), 'invalid selector');
    check(!selectors.has(selector.join()), 'ambiguous target');
    selectors.add(selector.join());
    check(
      isWhole(target.minimumInstallablePolicyRevision, 0, catalog.policyRevision),
      'invalid install fence',
    );
    checkOffers(id, target, catalog);
  }
}

function checkOffers(channel: string, target: Fields, { artifacts, referenced }: Catalog): void {
  const { defaults, rollouts } = target;
  if (!isRecord(defaults) || !Array.isArray(rollouts) || rollouts.length > 16) {
    throw new Error('invalid target policies');
  }
  const checkReference = (id: unknown) => {
    if (typeof id !== 'string' || !Object.hasOwn(artifacts, id))
      throw new Error('dangling artifact reference');
    const artifact = artifacts[id] as Fields;
    const belongs =
      artifact.distributionChannel === channel &&
      ['platform', 'arch', 'buildTrack'].every(field => artifact[field] === target[field]);
    check(belongs, 'cross-channel or target artifact');
    referenced.add(id);
  };
  for (const id of [defaults.check, defaults.push]) if (id !== null) checkReference(id);

  const ids = new Set<unknown>();
  const priorities = new Set<unknown>();
  for (const rollout of rollouts) {
    const rule = isRecord(rollout) ? rollout : {};
    check(isIdentifier(rule.id) && !ids.has(rule.id), 'invalid rollout id');
    ids.add(rule.id);
    check(isOneOf(rule.state, ['active', 'paused', 'completed', 'revoked']), 'invalid rollout state');
    check(isWhole(rule.priority) && !priorities.has(rule.priority), 'ambiguous rollout priority');
    priorities.add(rule.priority);
    check(isFullText(rule.salt) && rule.salt.length <= 128, 'rollout salt required');
    const { bucketStart: start, bucketEnd: end } = rule;
    check(isWhole(start, 0) && isWhole(end, 0, 10_000) && start < end, 'invalid bucket');
    const { modes, belowVersion, fromBuildIds, retainedArtifactIds } = rule;
    const hasModes =
      Array.isArray(modes) &&
      modes.length > 0 &&
      modes.every(mode => isOneOf(mode, ['check', 'push', 'force']));
    check(hasModes, 'invalid modes');
    check(isWhole(rule.retainUntil, 0), 'invalid retention');
    check(belowVersion === undefined || isInstallationVersion(belowVersion), 'invalid from version');
    const hasBuilds =
      fromBuildIds === undefined ||
      (Array.isArray(fromBuildIds) && fromBuildIds.length <= 128 && fromBuildIds.every(isIdentifier));
    check(hasBuilds, 'invalid source builds');
    checkReference(rule.artifactId);
    checkReference(rule.baselineArtifactId);
    if (!Array.isArray(retainedArtifactIds) || retainedArtifactIds.length > 32) {
      throw new Error('invalid retained artifacts');
    }
    retainedArtifactIds.forEach(checkReference);
  }
}

function check(holds: boolean, otherwise: string): void {
  if (!holds) throw new Error(otherwise);
}

const isBoolean = (value: unknown) => typeof value === 'boolean';
const isFullText = (value: unknown): value is string => typeof value === 'string' && value !== '';
const isOneOf = (value: unknown, list: unknown[]) => list.includes(value);
const isDigest = (value: unknown) => typeof value === 'string' && /^[\da-f]{64}$/.test(value);
const isWhole = (value: unknown, least = -Infinity, most = Infinity): value is number =>
  Number.isSafeInteger(value) && (value as number) >= least && (value as number) <= most;
