import { existsSync } from 'node:fs';
import type { Config } from '../../common/config';
import type { GuardDecision, UpdatePolicy } from '../../common/updatePolicy';
import { verifyPackageHash } from '../../common/version/packageCheck';
import { assertTrustedUpdateSource, feedBaseUrl } from '../../common/version/updateSource';
import { isMandatoryDecision, type MandatoryDecision } from '../../common/version/VersionGuard';
import type { ShellApp } from '../../shell/types';
import type { GracefulQuit } from '../lifecycle/GracefulQuit';
import { createMainLogger } from '../log/logger';
import type { MandatoryWindowOptions } from './mandatoryUpdatePage';
import { sha256File } from './sha256File';
import type { Installation } from './updater/Installation';
import type { Updater } from './updater/Updater';
import type { VersionFolder } from './VersionFolder';
import type { RunVersionGuard } from './versionGuard';

const log = createMainLogger('mandatoryUpdate');

const mostAttempts = 3;

interface MandatoryUpdateNeeds {
  app: Pick<ShellApp, 'quit'>;
  quit: Pick<GracefulQuit, 'setQuitting'>;
  config: Pick<Config, 'updateHosts'>;
  updater: Updater;
  versionFolder: VersionFolder;
  installation: Installation | undefined;
  runVersionGuard: RunVersionGuard;
  showWindow(options: MandatoryWindowOptions): Promise<'restart' | 'exit'>;
}

/**
 * Replaces a version that may no longer be used. The update is fetched while people work; then a window leaves them
 * two ways, and a record makes the next start go on here.
 */
export class MandatoryUpdate {
  /** While it is prepared or shown, nothing else is heard of updates. */
  private running?: Promise<void>;
  /** The person's answer has begun to end the client. */
  private isLeaving = false;

  constructor(private readonly needs: MandatoryUpdateNeeds) {}

  get isRunning(): boolean {
    return this.running !== undefined;
  }

  /** One run at a time: whoever comes later shares it. */
  startMandatoryUpdate(decision: GuardDecision): Promise<void> {
    this.running ??= new Promise<void>(setImmediate)
      .then(() => this.runMandatoryUpdate(decision))
      .finally(() => {
        this.running = undefined;
      });
    return this.running;
  }

  /** What an earlier start has left to do. False when the client ends. */
  async resumePendingMandatoryUpdate(): Promise<boolean> {
    const { versionFolder, installation, runVersionGuard, showWindow } = this.needs;
    if (!versionFolder.readMandatoryRecord()) return true;
    // Whoever can't install it goes on with what there is.
    if (!versionFolder.isMandatoryUpdatePending() || installation?.isWritable === false) {
      versionFolder.writeMandatoryRecord();
      return true;
    }
    try {
      await this.startMandatoryUpdate(await runVersionGuard({ mode: 'push', requireFreshPolicy: true }));
      if (this.isLeaving) return false;
      if (!versionFolder.readMandatoryRecord()) return true;
    } catch (error) {
      log.error('[mandatoryUpdate] the pending update cannot be prepared:', error);
      if (this.isLeaving) return false;
    }
    await showWindow({ unavailable: true });
    this.exitForMandatoryUpdate();
    return false;
  }

  /** The record stays, so the next start comes back to the update. */
  private exitForMandatoryUpdate(): void {
    const { quit, app } = this.needs;
    this.isLeaving = true;
    quit.setQuitting(true);
    app.quit();
  }

  private async runMandatoryUpdate(first: GuardDecision): Promise<void> {
    const { versionFolder, runVersionGuard } = this.needs;
    let decision = first;
    for (let attempt = 0; attempt < mostAttempts; attempt++) {
      if (!isMandatoryDecision(decision) || !decision.targetVersion) {
        versionFolder.writeMandatoryRecord();
        return;
      }
      const policy = this.policyFor(decision);
      await this.fetch(policy);

      decision = await runVersionGuard({ mode: 'push', requireFreshPolicy: true });
      if (!isMandatoryDecision(decision)) {
        versionFolder.writeMandatoryRecord();
        return;
      }
      const isSame =
        decision.targetVersion === policy.latestVersion &&
        versionFolder.readPolicyCache()?.policy.packageSha256 === policy.packageSha256;
      versionFolder.writeMandatoryRecord(decision.targetVersion);
      if (isSame) return this.letChoose(policy.latestVersion);
    }
    throw new Error('强更目标持续变化，请重新启动');
  }

  private policyFor({ targetVersion }: MandatoryDecision): UpdatePolicy & { updateManifestUrl: string } {
    const policy = this.needs.versionFolder.readPolicyCache()?.policy;
    const { updateManifestUrl, packageSha256 = '' } = policy ?? {};
    const isWhole =
      policy?.latestVersion === targetVersion && updateManifestUrl && /^[\da-f]{64}$/i.test(packageSha256);
    if (!isWhole) throw new Error('强更目标缺少清单或 SHA256');
    return { ...policy, updateManifestUrl };
  }

  /** Ends when the new version lies on the disk, and its package is the one that the policy names. */
  private async fetch(policy: UpdatePolicy & { updateManifestUrl: string }): Promise<void> {
    const { config, updater } = this.needs;
    const { latestVersion, downloadUrl, updateManifestUrl, packageSha256 } = policy;
    for (const address of [downloadUrl, updateManifestUrl]) {
      assertTrustedUpdateSource(address, config.updateHosts);
    }
    const found = await updater.check(feedBaseUrl(updateManifestUrl, downloadUrl));
    if (found !== latestVersion) throw new Error('更新清单版本与强更目标不一致');

    let downloaded: { version: string; file: string } | undefined;
    const stopListening = updater.downloaded.on(({ version }, file) => {
      downloaded = { version, file };
    });
    await updater.download().finally(stopListening);
    if (downloaded?.version !== latestVersion || !existsSync(downloaded.file)) {
      throw new Error('强更更新包不可用');
    }
    const { status } = verifyPackageHash(await sha256File(downloaded.file), packageSha256);
    if (status !== 'passed') throw new Error('强更安装包必须通过 SHA256 校验');
  }

  private async letChoose(targetVersion: string): Promise<void> {
    const { updater, quit, showWindow } = this.needs;
    if ((await showWindow({ targetVersion })) === 'exit') {
      this.exitForMandatoryUpdate();
      return;
    }
    this.isLeaving = true;
    quit.setQuitting(true);
    try {
      updater.quitAndInstall(targetVersion);
    } catch (error) {
      this.exitForMandatoryUpdate();
      throw error;
    }
  }
}
