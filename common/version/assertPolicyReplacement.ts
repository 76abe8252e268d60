import {
  type DistributionTarget,
  deliveryKey,
  type RolloutRule,
  type UpdateArtifact,
  type VersionPolicyDocument,
} from './policyDocument';

/** How long a new document takes to be everywhere. */
const propagationSeconds = 180;

/**
 * A new document may not take away what clients were promised and still fetch. Throws at the first rule that it
 * breaks; both documents are valid by themselves.
 */
export function assertPolicyReplacement(
  old: VersionPolicyDocument,
  replacement: VersionPolicyDocument,
  now: number,
): void {
  const keyOf = ({ product, client, businessEnv }: VersionPolicyDocument) =>
    deliveryKey(product, client, businessEnv);
  check(keyOf(old) === keyOf(replacement), 'replacement identity mismatch');
  check(replacement.policyRevision > old.policyRevision, 'revision must increase');
  for (const [id, artifact] of Object.entries(old.artifacts)) {
    const kept = replacement.artifacts[id];
    check(!kept || contentOf(kept) === contentOf(artifact), 'artifact content is immutable');
  }
  const horizon = now + (old.offerLifetimeSeconds + propagationSeconds) * 1000;
  for (const [id, { targets }] of Object.entries(old.distributionChannels)) {
    for (const [key, target] of Object.entries(targets)) {
      const next = replacement.distributionChannels[id]?.targets[key];
      checkTarget(target, next, { artifacts: replacement.artifacts, now, horizon });
    }
  }
}

interface Times {
  artifacts: Record<string, UpdateArtifact>;
  now: number;
  /** Until then somebody may still follow an offer of the old document. */
  horizon: number;
}

function checkTarget(old: DistributionTarget, next: DistributionTarget | undefined, times: Times): void {
  const { now, horizon, artifacts } = times;
  check(
    !next || next.minimumInstallablePolicyRevision >= old.minimumInstallablePolicyRevision,
    'install fence cannot decrease',
  );
  const rollouts = next?.rollouts ?? [];
  const defaults = next ? [next.defaults.check, next.defaults.push] : [];
  for (const id of [old.defaults.check, old.defaults.push]) {
    if (id === null || defaults.includes(id)) continue;
    check(
      rollouts.some(rollout => rollout.retainUntil >= horizon && artifactsOf(rollout).includes(id)),
      'previous default requires an explicit retention window',
    );
  }
  for (const rollout of old.rollouts) {
    if (!isOpen(rollout) && rollout.retainUntil <= now) continue;
    const kept = rollouts.find(({ id }) => id === rollout.id);
    if (!kept) throw new Error('rollout must be retained');
    check(
      kept.retainUntil >= rollout.retainUntil && kept.salt === rollout.salt,
      'retention or cohort changed',
    );
    const closes = isOpen(rollout) && !isOpen(kept);
    check(!closes || kept.retainUntil >= horizon, 'closing rollout requires offer and propagation retention');
    const keepsAll =
      artifactsOf(rollout).every(id => Object.hasOwn(artifacts, id)) &&
      kept.artifactId === rollout.artifactId &&
      kept.baselineArtifactId === rollout.baselineArtifactId &&
      rollout.retainedArtifactIds.every(id => kept.retainedArtifactIds.includes(id));
    check(keepsAll, 'in-flight artifact must be retained');
  }
}

const isOpen = ({ state }: RolloutRule) => state === 'active' || state === 'paused';

const artifactsOf = ({ artifactId, baselineArtifactId, retainedArtifactIds }: RolloutRule) => [
  artifactId,
  baselineArtifactId,
  ...retainedArtifactIds,
];

/** Whatever the order of its fields. */
const contentOf = (artifact: UpdateArtifact) =>
  JSON.stringify(Object.entries(artifact).sort(([a], [b]) => (a < b ? -1 : 1)));

function check(holds: boolean, otherwise: string): void {
  if (!holds) throw new Error(otherwise);
}
