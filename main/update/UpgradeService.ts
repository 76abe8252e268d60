import { rm } from 'node:fs/promises';
import type { GuardDecision } from '../../common/updatePolicy';
import type { UpdateCheck, UpdateInfo } from '../../common/updateRecords';
import { isMandatoryDecision } from '../../common/version/VersionGuard';
import type { MessageOptions, Shell, ShellWindow } from '../../shell/types';
import type { GracefulQuit } from '../lifecycle/GracefulQuit';
import { createMainLogger } from '../log/logger';
import type { SettingsStore } from '../settings/SettingsStore';
import type { PolicyMode } from './fetchUpdatePolicy';
import type { MandatoryUpdate } from './MandatoryUpdate';
import type { OptionalUpdate } from './OptionalUpdate';
import type { Installation } from './updater/Installation';
import { packagePath } from './updater/PackageFile';
import { updateTexts } from './updateTexts';
import type { VersionFolder } from './VersionFolder';
import type { RunVersionGuard } from './versionGuard';

const log = createMainLogger('upgradeService');

const minuteMs = 60_000;
const firstCheckDelay = () => 10_000 + Math.floor(Math.random() * minuteMs);
const nextCheckDelay = () => (6 * 60 + (Math.random() - 0.5) * 60) * minuteMs;

interface UpgradeServiceNeeds {
  shell: Pick<Shell, 'app' | 'windows' | 'dialogs'>;
  settings: SettingsStore;
  quit: Pick<GracefulQuit, 'setQuitting'>;
  mandatory: MandatoryUpdate;
  optionalUpdate: OptionalUpdate;
  versionFolder: VersionFolder;
  installation: Installation | undefined;
  runVersionGuard: RunVersionGuard;
}

/** Looks for newer versions, and has them fetched as the policy and the settings want it. */
export class UpgradeService {
  private timer?: NodeJS.Timeout;
  private asked?: Promise<void>;

  constructor(private readonly needs: UpgradeServiceNeeds) {}

  /** An update that has to be installed before anything else. */
  isMandatoryUpdatePending(): boolean {
    return this.needs.versionFolder.isMandatoryUpdatePending();
  }

  /** False when start-up is over because a mandatory update comes first. */
  async initUpgradeService(): Promise<boolean> {
    // The update's window leaves no other place for it.
    if (this.isMandatoryUpdatePending()) await this.tellFailedUpdate();
    if (!(await this.needs.mandatory.resumePendingMandatoryUpdate())) return false;
    this.scheduleUpdateCheck(firstCheckDelay());
    log.info('[upgradeService] initialized, version:', this.needs.shell.app.version);
    return true;
  }

  async checkForUpdates(): Promise<UpdateInfo | null> {
    const { hasUpdate, latestVersion, releaseNotes } = await this.checkForUpdatesSilent();
    if (!hasUpdate || !latestVersion) return null;
    return { version: latestVersion, releaseDate: new Date().toISOString(), releaseNotes };
  }

  async checkForUpdatesSilent(): Promise<UpdateCheck> {
    try {
      const decision = await this.askPolicy('check');
      log.info('[upgradeService] silent check decision:', decision.kind);
      if (this.isForAdministrator(decision)) return { hasUpdate: false, isForAdministrator: true };
      if (isMandatoryDecision(decision)) await this.startSilentUpdate(decision);
      if (decision.kind !== 'rollout') return { hasUpdate: false };
      const notes: unknown = this.needs.versionFolder.readPolicyCache()?.policy.releaseNotes;
      // A null or another kind is a missing text.
      const releaseNotes = typeof notes === 'string' ? notes : undefined;
      return { hasUpdate: true, latestVersion: decision.targetVersion, releaseNotes };
    } catch (error) {
      log.error('[upgradeService] silent check failed:', error);
      return { hasUpdate: false, failed: true };
    }
  }

  async startSilentUpdate(decision: GuardDecision): Promise<void> {
    const { optionalUpdate, mandatory, versionFolder } = this.needs;
    if (isMandatoryDecision(decision)) {
      if (this.isForAdministrator(decision)) {
        if (versionFolder.takeAdministratorNotice(decision.targetVersion))
          await this.tellAnswer('forAdministrator');
        return;
      }
      await mandatory.startMandatoryUpdate(decision);
      return;
    }
    if (decision.kind !== 'rollout') return;
    optionalUpdate.offer(decision);
    try {
      await optionalUpdate.download();
    } catch (error) {
      log.warn('[upgradeService] 静默下载失败（下轮自动检查重试）:', (error as Error).message);
    }
  }

  /**
   * Whether nobody needs to ask for the update: people can switch that off, some versions don't start here, and one that
   * is ready has been offered.
   */
  comesByItself(decision: GuardDecision): boolean {
    if (isMandatoryDecision(decision)) return true;
    const { settings, installation, optionalUpdate } = this.needs;
    return (
      !optionalUpdate.isReady &&
      settings.getAutoUpdate() &&
      decision.kind === 'rollout' &&
      !this.isForAdministrator(decision) &&
      decision.targetVersion !== installation?.failedVersion
    );
  }

  /** There is a newer version, but the client lies where this user may not write. */
  private isForAdministrator(decision: GuardDecision): boolean {
    return 'targetVersion' in decision && this.needs.installation?.isWritable === false;
  }

  /** The check of the menus: its answer is a box. Impatient clicks share it. */
  manualCheck(): Promise<void> {
    this.asked ??= this.checkAndTell();
    return this.asked;
  }

  private async checkAndTell(): Promise<void> {
    clearTimeout(this.timer);
    const answer = await this.checkUpdate('check');
    this.asked = undefined;
    if (answer === 'failed' || !this.needs.optionalUpdate.isReady) this.scheduleUpdateCheck(nextCheckDelay());
    if (answer !== 'found') await this.tellAnswer(answer);
  }

  /** People can use this version, or read why not: it stays. */
  async confirmStart(): Promise<void> {
    const { installation, shell } = this.needs;
    try {
      const sha256 = await installation?.confirmStart();
      // A newer package may be on its way already.
      if (sha256) await rm(packagePath(shell.app.folder('userData'), sha256), { force: true });
    } catch (error) {
      log.warn('[upgradeService] older versions stay on the disk:', error);
    }
  }

  /** Says once that the last update had to be undone. */
  async tellFailedUpdate(): Promise<void> {
    if (this.needs.installation?.takeFailure()) await this.tellAnswer('failed');
  }

  private async tellAnswer(answer: 'isLatest' | 'forAdministrator' | 'failed'): Promise<void> {
    const { shell, settings } = this.needs;
    const { title, running, ok, [answer]: message } = updateTexts[settings.getLanguage()];
    await this.tell(
      answer === 'failed'
        ? { type: 'error', title, message, buttons: [ok] }
        : { type: 'info', title, message, detail: running(shell.app.version), buttons: [ok] },
    );
  }

  private async checkUpdate(mode: PolicyMode): Promise<'found' | 'isLatest' | 'forAdministrator' | 'failed'> {
    try {
      const decision = await this.askPolicy(mode);
      log.info('[upgradeService] Guard decision:', decision.kind);
      if (decision.kind === 'normal') return 'isLatest';
      if (decision.kind === 'disabled') {
        await this.leaveDisabledVersion();
        return 'found';
      }
      if (mode === 'push' && !this.comesByItself(decision)) return 'found';
      if (mode === 'check' && this.isForAdministrator(decision)) return 'forAdministrator';
      log.info('[upgradeService] 发现新版本，静默下载:', decision.targetVersion);
      await this.startSilentUpdate(decision);
      return isMandatoryDecision(decision) || this.needs.optionalUpdate.isReady ? 'found' : 'failed';
    } catch (error) {
      log.error('[upgradeService] checkUpdate error:', error);
      return 'failed';
    }
  }

  /** This version is switched off: people can only read so, and go. */
  async leaveDisabledVersion(startupWindow?: ShellWindow): Promise<void> {
    const { settings, quit, shell } = this.needs;
    const texts = updateTexts[settings.getLanguage()];
    await this.tell({ type: 'error', message: texts.disabled, buttons: [texts.quit] }, startupWindow);
    quit.setQuitting(true);
    shell.app.quit();
  }

  private async askPolicy(mode: PolicyMode): Promise<GuardDecision> {
    const { runVersionGuard, optionalUpdate } = this.needs;
    const decision = await runVersionGuard({ mode, requireFreshPolicy: true });
    optionalUpdate.offer(decision);
    return decision;
  }

  private scheduleUpdateCheck(delayMs: number): void {
    clearTimeout(this.timer);
    this.timer = setTimeout(async () => {
      await this.checkUpdate('push');
      this.scheduleUpdateCheck(nextCheckDelay());
    }, delayMs);
  }

  /** A frame with tabs can't carry the box; then it stands alone. */
  private async tell(message: MessageOptions, startupWindow?: ShellWindow): Promise<void> {
    const { windows, dialogs } = this.needs.shell;
    const focused = windows.focused();
    await dialogs.message(message, startupWindow ?? (focused?.page ? focused : undefined));
  }
}
