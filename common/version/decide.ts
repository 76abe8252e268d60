/*
 * Works out which update, if any, one client gets from a policy document. decide checks the
 * request, identity, channel, target and pauses in that order, and the first check that fails sets
 * the reason. chooseRollout then picks a rule, with the target's default for the mode as the
 * fallback, and the artifact must be newer than what is installed. Nothing is stored, so the same
 * document, request and time give the same answer.
 */
import { compareInstallation, isInstallationVersion } from './installationVersion';
import type {
  DistributionTarget,
  RolloutRule,
  UpdateArtifact,
  VersionPolicyDocument,
} from './policyDocument';

/** What a client says of itself when it asks for an update. */
export interface OfferRequest {
  product: string;
  client: string;
  businessEnv: string;
  distributionChannel: string;
  platform: string;
  arch: string;
  buildTrack: string;
  installationVersion: string;
  /**
   * Hashed with a rule's salt, so a device keeps its bucket in a rule for as long as both stay the
   * same.
   */
  deviceId: string;
  mode: 'check' | 'push';
  currentBuildRunId: string;
}

export interface UpdateOffer {
  /**
   * Joined from publication, channel, artifact and rule, such as p1:stable:b98:r98; the mode
   * stands last when a default was used. Asking again under the same publication yields the same
   * id.
   */
  offerId: string;
  /** Absent when it comes from the defaults. */
  rolloutId?: string;
  policyRevision: number;
  /**
   * In milliseconds, like the time given to decide: 1000 with a lifetime of 60 seconds gives
   * 61000.
   */
  expiresAt: number;
  distributionChannel: string;
  mandatory: boolean;
  target: UpdateArtifact;
}

/**
 * Each decision with the reasons it may carry. Both OfferDecision and refuse take their types from
 * here, so a new reason has to be added here first.
 */
interface Refusals {
  unsupported: 'invalid_request' | 'identity_mismatch' | 'channel_unavailable' | 'target_unavailable';
  deferred: 'paused';
  'no-update': 'no_matching_offer' | 'not_newer';
  unavailable: 'missing_artifact';
}

export type OfferDecision = { contractVersion: 2; policyRevision: number } & (
  | { [Kind in keyof Refusals]: { decision: Kind; reason: Refusals[Kind] } }[keyof Refusals]
  | { decision: 'update'; reason: 'newer_installation'; offer: UpdateOffer }
);

/** What a valid document offers to one client. */
export function decide(document: VersionPolicyDocument, request: OfferRequest, now: number): OfferDecision {
  const { policyRevision } = document;
  const refuse = <Kind extends keyof Refusals>(decision: Kind, reason: Refusals[Kind]) =>
    ({ contractVersion: 2, policyRevision, decision, reason }) as OfferDecision;

  const { installationVersion, deviceId, mode, distributionChannel } = request;
  // Types don't hold at run time, so the mode is checked as well; force belongs to rules and can't
  // be asked for.
  if (!isInstallationVersion(installationVersion) || !deviceId || !['check', 'push'].includes(mode)) {
    return refuse('unsupported', 'invalid_request');
  }
  if ((['product', 'client', 'businessEnv'] as const).some(field => request[field] !== document[field])) {
    return refuse('unsupported', 'identity_mismatch');
  }
  const channel = ownEntry(document.distributionChannels, distributionChannel);
  if (!channel?.enabled) return refuse('unsupported', 'channel_unavailable');
  // The keys of targets play no part: the first entry whose three fields match is taken, even if
  // it is disabled.
  const target = Object.values(channel.targets).find(each =>
    (['platform', 'arch', 'buildTrack'] as const).every(field => each[field] === request[field]),
  );
  if (!target?.enabled) return refuse('unsupported', 'target_unavailable');
  // This comes before any rule is looked at, so a pause holds back forced updates too.
  if (document.pauseNewOffers || target.pauseNewOffers) return refuse('deferred', 'paused');

  const { rollout, mandatory } = chooseRollout(target, request);
  // Only one candidate goes on from here. If the chosen rule's artifact turns out not to be newer,
  // neither the default nor a rule of lower priority is tried.
  const artifactId = rollout?.artifactId ?? target.defaults[mode];
  if (!artifactId) return refuse('no-update', 'no_matching_offer');
  const artifact = ownEntry(document.artifacts, artifactId);
  if (!artifact) return refuse('unavailable', 'missing_artifact');
  // An equal version is refused as well as an older one, so no offer leads to a reinstall or a
  // downgrade.
  if (compareInstallation(artifact.installationVersion, installationVersion) <= 0) {
    return refuse('no-update', 'not_newer');
  }
  return {
    contractVersion: 2,
    policyRevision,
    decision: 'update',
    reason: 'newer_installation',
    offer: {
      offerId: [document.publicationId, distributionChannel, artifactId, rollout?.id ?? mode].join(':'),
      ...(rollout && { rolloutId: rollout.id }),
      policyRevision,
      expiresAt: now + document.offerLifetimeSeconds * 1000,
      distributionChannel,
      mandatory,
      target: artifact,
    },
  };
}

/** Whoever must update does, whatever else is on offer. */
function chooseRollout({ rollouts }: DistributionTarget, request: OfferRequest) {
  // filter returns a new array, so sorting it leaves the document's own list in its order.
  const eligible = rollouts
    .filter(rollout => isEligible(rollout, request))
    .sort((a, b) => b.priority - a.priority);
  // The list is sorted, so this is the forcing rule of highest priority. It applies whichever mode
  // was asked for: a forcing rule of priority 97 beats an ordinary one of 98.
  const forcing = eligible.find(({ modes }) => modes.includes('force'));
  return {
    rollout: forcing ?? eligible.find(({ modes }) => modes.includes(request.mode)),
    mandatory: forcing !== undefined,
  };
}

function isEligible(rollout: RolloutRule, request: OfferRequest): boolean {
  const { fromBuildIds, belowVersion, bucketStart, bucketEnd, salt } = rollout;
  const bucket = rolloutBucket(`${salt}:${request.deviceId}`);
  return (
    rollout.state === 'active' &&
    (!fromBuildIds || fromBuildIds.includes(request.currentBuildRunId)) &&
    (!belowVersion || compareInstallation(request.installationVersion, belowVersion) < 0) &&
    bucket >= bucketStart &&
    bucket < bucketEnd
  );
}

/** One of 10000, always the same for a text: its FNV-1a hash. */
export function rolloutBucket(text: string): number {
  let hash = 2_166_136_261;
  // Math.imul keeps the product within 32 bits, where ordinary multiplication would lose low
  // digits.
  for (let at = 0; at < text.length; at++) hash = Math.imul(hash ^ text.charCodeAt(at), 16_777_619);
  // The hash may be negative as a signed number; the shift makes it unsigned, so the remainder
  // lies between 0 and 9999.
  return (hash >>> 0) % 10_000;
}

/**
 * The channel name comes from the request, so an inherited name such as toString has to count as
 * absent.
 */
const ownEntry = <Value>(entries: Record<string, Value>, name: string): Value | undefined =>
  Object.hasOwn(entries, name) ? entries[name] : undefined;
