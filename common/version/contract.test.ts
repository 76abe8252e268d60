/*
 * Tests how versions are ordered and named, what a client is offered, and which policy documents
 * and replacements are refused. The helpers artifact, rule and documentWith turn build numbers
 * into a valid document, so a case states only the detail it changes. The shared request stands at
 * build 96, below the builds 97 and 98 that the rules offer.
 */
import { expect, test } from 'vitest';
import { assertPolicyReplacement } from './assertPolicyReplacement';
import { deriveBuildVersion, deriveFullVersion } from './buildVersion';
import { decide, type OfferRequest, rolloutBucket } from './decide';
import { compareInstallation } from './installationVersion';
import type { RolloutRule, UpdateArtifact, VersionPolicyDocument } from './policyDocument';
import { validatePolicy } from './validatePolicy';

const host = 'download.harbel.example';

/**
 * One number gives both the id and the version: 97 becomes b97 and 1.0.0.97. That is how rule(97)
 * finds its artifact without further setup.
 */
const artifact = (build: number): UpdateArtifact => ({
  artifactId: `b${build}`,
  kind: 'update',
  buildRunId: `b${build}`,
  packageRevision: '1',
  distributionChannel: 'stable',
  buildTrack: 'stable',
  platform: 'win',
  arch: 'x64',
  format: 'zip',
  installationVersion: `1.0.0.${build}`,
  displayVersion: `1.0.0.${build}`,
  sha256: 'a'.repeat(64),
  manifestSha256: 'b'.repeat(64),
  sizeBytes: 1,
  downloadUrl: `https://${host}/${build}.zip`,
  manifestUrl: `https://${host}/latest.yml`,
});

/**
 * Priority equals the build number, so rules for different builds don't tie and the higher build
 * wins. The range from 0 to 10_000 admits every device. The changes are spread last, so they
 * override these defaults.
 */
const rule = (build: number, changes: Partial<RolloutRule> = {}): RolloutRule => ({
  id: `r${build}`,
  state: 'active',
  priority: build,
  salt: 's',
  bucketStart: 0,
  bucketEnd: 10_000,
  modes: ['check', 'push'],
  retainUntil: 0,
  artifactId: `b${build}`,
  baselineArtifactId: `b${build}`,
  retainedArtifactIds: [],
  ...changes,
});

/**
 * Artifacts are built from the artifactId of the given rules: b97 loses its first letter and
 * becomes build 97. An artifact that is named only as a baseline gets no entry, which one of the
 * replacement cases relies on.
 */
const documentWith = (rollouts: RolloutRule[], revision = 1): VersionPolicyDocument => ({
  schemaVersion: 2,
  policyRevision: revision,
  product: 'harbel',
  client: 'official',
  businessEnv: 'PRODUCTION',
  publicationId: 'p1',
  pauseNewOffers: false,
  offerLifetimeSeconds: 60,
  artifacts: Object.fromEntries(
    rollouts.map(({ artifactId }) => [artifactId, artifact(Number(artifactId.slice(1)))]),
  ),
  distributionChannels: {
    stable: {
      enabled: true,
      targets: {
        any: {
          platform: 'win',
          arch: 'x64',
          buildTrack: 'stable',
          enabled: true,
          pauseNewOffers: false,
          minimumInstallablePolicyRevision: 0,
          defaults: { check: null, push: null },
          rollouts,
        },
      },
    },
  },
});

const request: OfferRequest = {
  product: 'harbel',
  client: 'official',
  businessEnv: 'PRODUCTION',
  distributionChannel: 'stable',
  platform: 'win',
  arch: 'x64',
  buildTrack: 'stable',
  installationVersion: '1.0.0.96',
  deviceId: 'd',
  mode: 'push',
  currentBuildRunId: 'dev',
};

test('versions have an order', () => {
  const rising = [
    [
      '1.0.0-alpha',
      '1.0.0-alpha.1',
      '1.0.0-alpha.beta',
      '1.0.0-beta.2',
      '1.0.0-beta.11',
      '1.0.0-rc.1',
      '1.0.0',
    ],
    ['6.1.0', '6.1.0.96', '6.1.0.100', '6.1.1'],
  ];
  for (const versions of rising) {
    // Reversing first matters: the sort is stable, so a comparison that always returned 0 would
    // leave the wrong order and fail here.
    expect([...versions].reverse().sort(compareInstallation)).toEqual(versions);
  }
  // A missing fourth number counts as 0.
  expect(compareInstallation('6.1.0', '6.1.0.0')).toBe(0);
  expect(compareInstallation('1.0.0+abc', '1.0.0')).toBe(0);
  // In turn: a leading zero, too few numbers, a numeric pre-release part with a leading zero, too
  // many numbers, and no text.
  for (const wrong of ['01.2.3', '1.2', '1.0.0-01', '1.2.3.4.5', '']) {
    expect(() => compareInstallation(wrong, '1.0.0')).toThrow('invalid installation version');
  }
});

test('builds are named after what they are made of', () => {
  const source = { gitSha: 'abcdef0', date: '20260102' };
  expect(deriveFullVersion('1.0.0', 'production', source)).toBe('1.0.0+abcdef0');
  expect(deriveFullVersion('1.0.0', 'canary', source)).toBe('1.0.0-canary.20260102.abcdef0');
  expect(deriveFullVersion('1.0.0', 'sit', { ...source, branch: 'feature/x y' })).toBe(
    '1.0.0-branch.feature-x-y.abcdef0',
  );
  expect(deriveBuildVersion('1.0.0', 97)).toBe('1.0.0.97');
  expect(() => deriveBuildVersion('1.0.0', 0)).toThrow('Invalid iteration version or build number');
});

test('a client gets the newest that is meant for it', () => {
  // Pins the hash: abc hashes to 440920331, whose remainder by 10000 is 331. Another result would
  // move devices to other buckets and so change who falls within a partial rollout.
  expect(rolloutBucket('abc')).toBe(331);
  // Joins the rule's salt and the request's device id just as isEligible does, so the last two
  // rows can put a range's edge exactly on this device.
  const bucket = rolloutBucket('s:d');
  const all = [rule(97), rule(98)];
  // An array in gets is the offered artifact and whether it is mandatory; a string is the reason
  // for a refusal. In the last two rows a range that ends at the device's bucket leaves it out,
  // and one that starts there takes it in.
  for (const { rollouts, asks = {}, gets } of [
    { rollouts: all, gets: ['b98', false] },
    { rollouts: all, asks: { installationVersion: '1.0.0.98' }, gets: 'not_newer' },
    { rollouts: all, asks: { product: 'other' }, gets: 'identity_mismatch' },
    { rollouts: all, asks: { distributionChannel: 'toString' }, gets: 'channel_unavailable' },
    { rollouts: all, asks: { arch: 'arm64' }, gets: 'target_unavailable' },
    { rollouts: all, asks: { installationVersion: '1' }, gets: 'invalid_request' },
    // Whoever must update does, whatever else is on offer.
    { rollouts: [rule(97, { modes: ['force'] }), rule(98)], gets: ['b97', true] },
    { rollouts: [rule(97, { modes: ['check'] })], gets: 'no_matching_offer' },
    { rollouts: [rule(97, { belowVersion: '1.0.0.96' })], gets: 'no_matching_offer' },
    { rollouts: [rule(97, { bucketEnd: bucket })], gets: 'no_matching_offer' },
    { rollouts: [rule(97, { bucketStart: bucket, bucketEnd: bucket + 1 })], gets: ['b97', false] },
  ]) {
    const answer = decide(documentWith(rollouts), { ...request, ...asks }, 1000);
    const { offer } = answer as { offer?: { target: UpdateArtifact; mandatory: boolean } };
    // A refusal has no offer, so its reason is compared instead.
    expect(offer ? [offer.target.artifactId, offer.mandatory] : answer.reason).toEqual(gets);
  }
});

test('a document that could mislead clients is refused', () => {
  // Each case edits its own copy, so one broken field can't cause the failure expected of the next
  // case.
  const change = (edit: (document: VersionPolicyDocument) => void) => {
    const document = structuredClone(documentWith([rule(97), rule(98)]));
    edit(document);
    return document;
  };
  const targetOf = (document: VersionPolicyDocument) => document.distributionChannels.stable!.targets.any!;
  expect(
    validatePolicy(
      change(() => {}),
      [host],
    ),
  ).toBeTruthy();
  // Each edit breaks one rule of a document that was accepted unedited just before, so the message
  // shows which check caught it.
  for (const [edit, says] of [
    [d => (d.policyRevision = 0), 'invalid revision'],
    [d => (d.artifacts.b97!.sha256 = 'A'.repeat(64)), 'artifact digests required'],
    [d => (d.artifacts.b97!.downloadUrl = `http://${host}/97.zip`), 'untrusted artifact URL'],
    [d => (d.artifacts.b97!.manifestUrl = `https://a.${host}/latest.yml`), 'untrusted artifact URL'],
    [d => targetOf(d).rollouts.pop(), 'unreferenced artifact: retain through an explicit rollout'],
    [d => delete d.artifacts.b98, 'dangling artifact reference'],
    [d => (d.artifacts.b98!.arch = 'arm64'), 'cross-channel or target artifact'],
    [d => (targetOf(d).rollouts[1]!.priority = 97), 'ambiguous rollout priority'],
    [d => (targetOf(d).rollouts[0]!.bucketEnd = 0), 'invalid bucket'],
    [d => (d.publicationId = 'x'.repeat(262_144)), 'policy exceeds byte budget'],
  ] as [(document: VersionPolicyDocument) => unknown, string][]) {
    // The second argument of expect labels a failure with the case it belongs to.
    expect(() => validatePolicy(change(edit), [host]), says).toThrow(says);
  }
});

test('a new document keeps what clients were promised', () => {
  const old = documentWith([rule(97)]);
  const replace = (rollouts: RolloutRule[], revision = 2) =>
    assertPolicyReplacement(old, documentWith(rollouts, revision), 0);
  // Adding a rule is allowed as long as the old one stays as it was.
  replace([rule(97), rule(98)]);
  // Closing a rule passes with this retainUntil, whereas the revoked rule below keeps the
  // fixture's 0 and is refused.
  replace([rule(97, { state: 'completed', retainUntil: 240_000 })]);
  for (const [rollouts, says] of [
    [[rule(98)], 'rollout must be retained'],
    [[rule(97, { salt: 'other' })], 'retention or cohort changed'],
    [[rule(97, { state: 'revoked' })], 'closing rollout requires offer and propagation retention'],
    [[rule(97, { artifactId: 'b98' })], 'in-flight artifact must be retained'],
  ] as [RolloutRule[], string][]) {
    expect(() => replace(rollouts)).toThrow(says);
  }
  // The old document has revision 1, so the same number again is no increase.
  expect(() => replace([rule(97)], 1)).toThrow('revision must increase');
});
