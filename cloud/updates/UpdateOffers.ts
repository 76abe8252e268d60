import { createHash } from 'node:crypto';
import { cpSync, existsSync, mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { Config } from '../../common/config';
import { assertPolicyReplacement } from '../../common/version/assertPolicyReplacement';
import type { RolloutRule, UpdateArtifact, VersionPolicyDocument } from '../../common/version/policyDocument';
import { validatePolicy } from '../../common/version/validatePolicy';
import { profileMapping } from '../../common/version/vocabulary';
import type { Clock } from '../Clock';

/** As `npm run release` writes it beside the package. */
export const manifestName = 'latest-linux.yml';

const { env, channel, buildTrack } = profileMapping.production;
const offerLifetimeSeconds = 60;
/** Clients that were offered something still get it, so long after its end. */
const retentionMs = (offerLifetimeSeconds + 180) * 1000;

interface Release {
  version: string;
  arch: string;
  file: string;
  size: number;
  sha256: string;
  releaseNotes: string;
}

/** Which releases are offered to whom. They lie in a folder for each version, beside the published document. */
export class UpdateOffers {
  document: VersionPolicyDocument;

  constructor(private readonly needs: { folder: string; config: Config; clock: Clock }) {
    const file = this.documentFile;
    this.document = existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')) : emptyDocument();
  }

  /** Takes a release over from a folder, offers it and answers its version. */
  async add(from: string, { mandatory, share }: { mandatory: boolean; share: number }): Promise<string> {
    const manifest = readFileSync(path.join(from, manifestName));
    const release: Release = JSON.parse(JSON.parse(manifest.toString()).release);
    const { version } = release;
    const artifact = this.artifactOf(release, manifest);
    const known = this.document.artifacts[artifact.artifactId];
    if (known && known.sha256 !== artifact.sha256) {
      throw new Error(`${version} was offered with other content: give the release another build number.`);
    }
    const now = this.needs.clock.now();
    const rules = this.rules(now);
    const rule = {
      id: artifact.artifactId,
      state: 'active',
      priority: this.document.policyRevision + 1,
      // Each client keeps its answer.
      salt: version,
      bucketStart: 0,
      bucketEnd: share * 100,
      modes: mandatory ? ['force'] : ['check', 'push'],
      retainUntil: rules.find(({ id }) => id === artifact.artifactId)?.retainUntil ?? 0,
      // Else this offer would hide newer ones from clients that have this version already.
      belowVersion: version,
      artifactId: artifact.artifactId,
      baselineArtifactId: artifact.artifactId,
      retainedArtifactIds: [],
    } satisfies RolloutRule;
    const replacement = this.replacement(
      { ...this.document.artifacts, [artifact.artifactId]: known ?? artifact },
      [...rules.filter(({ id }) => id !== rule.id), rule],
      artifact.arch,
    );

    const folder = this.folderOf(version);
    const draft = `${folder}.new`;
    rmSync(draft, { recursive: true, force: true });
    for (const name of [manifestName, release.file]) cpSync(path.join(from, name), path.join(draft, name));
    rmSync(folder, { recursive: true, force: true });
    renameSync(draft, folder);
    this.publish(replacement, now);
    return version;
  }

  end(): void {
    const now = this.needs.clock.now();
    const rules = this.rules(now).map(rule =>
      isOpen(rule) ? { ...rule, state: 'completed' as const, retainUntil: now + retentionMs } : rule,
    );
    this.publish(this.replacement(this.document.artifacts, rules), now);
  }

  folderOf(version: string): string {
    return path.join(this.needs.folder, version);
  }

  releaseNotesOf(version: string): string | undefined {
    const manifest = readFileSync(path.join(this.folderOf(version), manifestName), 'utf8');
    return JSON.parse(JSON.parse(manifest).release).releaseNotes || undefined;
  }

  private get documentFile(): string {
    return path.join(this.needs.folder, 'policy.json');
  }

  /** Of all processors: a rule belongs to the one of its package. */
  private rules(now: number): RolloutRule[] {
    return Object.values(this.document.distributionChannels[channel]!.targets)
      .flatMap(target => target.rollouts)
      .filter(rule => isOpen(rule) || rule.retainUntil > now);
  }

  private replacement(
    catalog: Record<string, UpdateArtifact>,
    rules: RolloutRule[],
    newArch?: string,
  ): VersionPolicyDocument {
    const policyRevision = this.document.policyRevision + 1;
    const artifacts = Object.fromEntries(
      Object.entries(catalog).filter(([id]) => rules.some(rule => rule.artifactId === id)),
    );
    const { targets } = this.document.distributionChannels[channel]!;
    const archs = new Set([...Object.keys(targets), ...(newArch ? [newArch] : [])]);
    const document = emptyDocument();
    return {
      ...document,
      policyRevision,
      publicationId: `local-${policyRevision}`,
      artifacts,
      distributionChannels: {
        [channel]: {
          enabled: true,
          targets: Object.fromEntries(
            [...archs].map(arch => [
              arch,
              {
                platform: 'win',
                arch,
                buildTrack,
                enabled: true,
                pauseNewOffers: false,
                minimumInstallablePolicyRevision: 0,
                defaults: { check: null, push: null },
                rollouts: rules.filter(rule => artifacts[rule.artifactId]?.arch === arch),
              },
            ]),
          ),
        },
      },
    };
  }

  private publish(document: VersionPolicyDocument, now: number): void {
    validatePolicy(document, this.needs.config.updateHosts);
    assertPolicyReplacement(this.document, document, now);
    mkdirSync(this.needs.folder, { recursive: true });
    const draft = `${this.documentFile}.tmp`;
    writeFileSync(draft, JSON.stringify(document));
    renameSync(draft, this.documentFile);
    this.document = document;
  }

  private artifactOf({ version, arch, file, size, sha256 }: Release, manifest: Buffer): UpdateArtifact {
    const folder = `${new URL(this.needs.config.releaseFolders.other).origin}/client/${version}`;
    return {
      artifactId: version.replaceAll('.', '-'),
      kind: 'update',
      buildRunId: 'local',
      packageRevision: '1',
      distributionChannel: channel,
      buildTrack,
      // Clients know no third platform beside this and "mac".
      platform: 'win',
      arch,
      format: 'zip',
      installationVersion: version,
      displayVersion: version,
      sha256,
      manifestSha256: createHash('sha256').update(manifest).digest('hex'),
      sizeBytes: size,
      downloadUrl: `${folder}/${file}`,
      manifestUrl: `${folder}/${manifestName}`,
    };
  }
}

const isOpen = ({ state }: RolloutRule) => state === 'active' || state === 'paused';

const emptyDocument = (): VersionPolicyDocument => ({
  schemaVersion: 2,
  policyRevision: 1,
  product: 'harbel',
  client: 'official',
  businessEnv: env,
  publicationId: 'local-1',
  pauseNewOffers: false,
  offerLifetimeSeconds,
  artifacts: {},
  distributionChannels: { [channel]: { enabled: true, targets: {} } },
});
