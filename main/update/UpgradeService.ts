import { existsSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { channels } from '../../bridge/channels';
import type { Config } from '../../common/config';
import { HostFailure } from '../../common/hostFailure';
import type { GuardDecision } from '../../common/updatePolicy';
import type { UpdateCheck, UpdateEvent, UpdateInfo, UpdateState } from '../../common/updateRecords';
import { verifyPackageHash } from '../../common/version/packageCheck';
import { assertTrustedUpdateSource, feedBaseUrl } from '../../common/version/updateSource';
import { isMandatoryDecision } from '../../common/version/VersionGuard';
import type { MessageOptions, Shell } from '../../shell/types';
import type { BridgeRegistry } from '../bridge/registry';
import { tellPages } from '../bridge/tellPages';
import type { GracefulQuit } from '../lifecycle/GracefulQuit';
import { createMainLogger } from '../log/logger';
import type { SettingsStore } from '../settings/SettingsStore';
import type { PolicyMode } from './fetchUpdatePolicy';
import type { MandatoryUpdate } from './MandatoryUpdate';
import { sha256File } from './sha256File';
import type { UpdateDesk } from './UpdateDesk';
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
  registry: BridgeRegistry;
  config: Pick<Config, 'updateHosts'>;
  settings: SettingsStore;
  quit: Pick<GracefulQuit, 'setQuitting'>;
  desk: UpdateDesk;
  mandatory: MandatoryUpdate;
  versionFolder: VersionFolder;
  installation: Installation | undefined;
  runVersionGuard: RunVersionGuard;
}

/** Looks for newer versions, fetches them beside the work, and tells every page how far it is. */
export class UpgradeService {
  private state: UpdateState = { status: 'idle', info: null };
  private timer?: NodeJS.Timeout;
  private verification?: Promise<void>;
  private asked?: Promise<void>;

  constructor(private readonly needs: UpgradeServiceNeeds) {}

  /** An update that has to be installed before anything else. */
  isMandatoryUpdatePending(): boolean {
    return this.needs.versionFolder.isMandatoryUpdatePending();
  }

  /** False when start-up is over because a mandatory update comes first. */
  async initUpgradeService(): Promise<boolean> {
    this.wireUpdaterEvents();
    // The update's window leaves no other place for it.
    if (this.isMandatoryUpdatePending()) await this.tellFailedUpdate();
    if (!(await this.needs.mandatory.resumePendingMandatoryUpdate())) return false;
    this.scheduleUpdateCheck(firstCheckDelay());
    log.info('[upgradeService] initialized, version:', this.needs.shell.app.version);
    return true;
  }

  getState(): UpdateState {
    return this.state;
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

  /** Ends when the new version lies on the disk and has been checked; an event tells whether it may be installed. */
  async downloadUpdate(): Promise<void> {
    const { desk, versionFolder, config, mandatory } = this.needs;
    if (mandatory.isRunning) throw new Error('正在准备必须安装的更新');
    if (this.repeatReady()) return;
    const { updateManifestUrl, packageSha256 } = versionFolder.readPolicyCache()?.policy ?? {};
    if (!desk.address) throw new Error('无可用的更新下载地址，请先检查更新');
    const feed = feedBaseUrl(updateManifestUrl, desk.address);
    assertTrustedUpdateSource(feed, config.updateHosts);
    desk.address = feed;
    desk.expectedSha256 = packageSha256;
    desk.isVerified = false;
    if (!(await desk.updater.check(feed))) throw new Error('未发现可下载的更新包');
    await desk.updater.download();
    await this.verification;
  }

  async startSilentUpdate(decision: GuardDecision): Promise<void> {
    const { desk, mandatory, versionFolder } = this.needs;
    if (isMandatoryDecision(decision)) {
      if (this.isForAdministrator(decision)) {
        if (versionFolder.takeAdministratorNotice(decision.targetVersion))
          await this.tellAnswer('forAdministrator');
        return;
      }
      desk.isVerified = false;
      await mandatory.startMandatoryUpdate(decision);
      return;
    }
    if (decision.kind !== 'rollout') return;
    desk.address = decision.downloadUrl;
    try {
      await this.downloadUpdate();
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
    const { settings, installation } = this.needs;
    return (
      !this.isReady() &&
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

  quitAndInstall(): void {
    const { desk } = this.needs;
    const { status, info } = this.state;
    if (!desk.isVerified || status !== 'ready-to-install' || !info) throw new HostFailure('update/unchecked');
    desk.updater.quitAndInstall(info.version);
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
    if (!this.isReady()) this.scheduleUpdateCheck(nextCheckDelay());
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
    const { settings, shell } = this.needs;
    try {
      const decision = await this.askPolicy(mode);
      log.info('[upgradeService] Guard decision:', decision.kind);
      if (decision.kind === 'normal') return 'isLatest';
      if (decision.kind === 'disabled') {
        const { disabled, quit } = updateTexts[settings.getLanguage()];
        await this.tell({ type: 'error', message: disabled, buttons: [quit] });
        this.needs.quit.setQuitting(true);
        shell.app.quit();
        return 'found';
      }
      if (mode === 'push' && !this.comesByItself(decision)) return 'found';
      if (mode === 'check' && this.isForAdministrator(decision)) return 'forAdministrator';
      log.info('[upgradeService] 发现新版本，静默下载:', decision.targetVersion);
      await this.startSilentUpdate(decision);
      return isMandatoryDecision(decision) || this.isReady() ? 'found' : 'failed';
    } catch (error) {
      log.error('[upgradeService] checkUpdate error:', error);
      return 'failed';
    }
  }

  /** What was offered before and no longer is can't be downloaded any more. */
  private async askPolicy(mode: PolicyMode): Promise<GuardDecision> {
    const { runVersionGuard, desk } = this.needs;
    const decision = await runVersionGuard({ mode, requireFreshPolicy: true });
    desk.address = decision.kind === 'rollout' ? decision.downloadUrl : undefined;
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
  private async tell(message: MessageOptions): Promise<void> {
    const { windows, dialogs } = this.needs.shell;
    const focused = windows.focused();
    await dialogs.message(message, focused?.page ? focused : undefined);
  }

  private isReady(): boolean {
    return this.state.status === 'ready-to-install' && this.needs.desk.isVerified;
  }

  private repeatReady(): boolean {
    const { info } = this.state;
    if (!this.isReady() || !info) return false;
    this.broadcastUpdateEvent({ type: 'ready-to-install', info, verify: 'skipped' });
    return true;
  }

  private wireUpdaterEvents(): void {
    const { updater } = this.needs.desk;
    updater.checking.on(() => {
      log.info('[upgradeService] checking-for-update');
      this.broadcastUpdateEvent({ type: 'checking' });
    });
    updater.available.on(info => {
      log.info('[upgradeService] update-available:', info.version);
      this.broadcastUpdateEvent({ type: 'available', info });
    });
    updater.notAvailable.on(() => {
      log.info('[upgradeService] update-not-available');
      this.broadcastUpdateEvent({ type: 'not-available' });
    });
    updater.progress.on(progress => this.broadcastUpdateEvent({ type: 'progress', progress }));
    updater.downloaded.on((info, file) => {
      if (this.needs.mandatory.isRunning) return;
      log.info('[upgradeService] update-downloaded:', info.version);
      this.broadcastUpdateEvent({ type: 'downloaded', info });
      this.verification = this.verifyDownloadedPackage(info, file);
    });
    updater.failed.on(error => {
      log.error('[upgradeService] error:', error);
      this.broadcastUpdateEvent({ type: 'error', error: error.message });
    });
  }

  private async verifyDownloadedPackage(info: UpdateInfo, file: string): Promise<void> {
    const { desk } = this.needs;
    const expected = desk.expectedSha256;
    desk.isVerified = false;
    try {
      if (!existsSync(file)) throw new Error('安装包路径不可用，禁止安装');
      if (expected) this.broadcastUpdateEvent({ type: 'verifying', info });
      const { status } = verifyPackageHash(expected ? await sha256File(file) : '', expected);
      desk.isVerified = true;
      this.broadcastUpdateEvent({ type: 'ready-to-install', info, verify: status });
    } catch (error) {
      const { message } = error as Error;
      log.error('[upgradeService] 安装包校验失败:', message);
      this.broadcastUpdateEvent({ type: 'verify-failed', info, error: message });
    }
  }

  /** Pages hear nothing of a mandatory update: its window takes their place. */
  private broadcastUpdateEvent(event: UpdateEvent): void {
    const { mandatory, shell, registry } = this.needs;
    if (mandatory.isRunning) return;
    this.state = nextState(this.state, event);
    tellPages({ app: shell.app, registry }, channels.autoUpdate.eventBroadcast, event);
  }
}

function nextState({ info }: UpdateState, event: UpdateEvent): UpdateState {
  switch (event.type) {
    case 'checking':
    case 'not-available':
      return { status: event.type, info: null };
    case 'progress':
      return { status: 'downloading', info };
    case 'error':
    case 'verify-failed':
      return { status: 'error', info: null };
    default:
      return { status: event.type, info: event.info };
  }
}
