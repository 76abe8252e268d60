import { existsSync } from 'node:fs';
import { channels } from '../../bridge/channels';
import type { Config } from '../../common/config';
import { HostFailure } from '../../common/hostFailure';
import type { GuardDecision } from '../../common/updatePolicy';
import type { UpdateEvent, UpdateInfo, UpdateState } from '../../common/updateRecords';
import { verifyPackageHash } from '../../common/version/packageCheck';
import { assertTrustedUpdateSource, feedBaseUrl } from '../../common/version/updateSource';
import type { ShellApp } from '../../shell/types';
import type { BridgeRegistry } from '../bridge/registry';
import { tellPages } from '../bridge/tellPages';
import { createMainLogger } from '../log/logger';
import type { MandatoryUpdate } from './MandatoryUpdate';
import { sha256File } from './sha256File';
import type { Updater } from './updater/Updater';
import type { VersionFolder } from './VersionFolder';

const log = createMainLogger('optionalUpdate');

interface OptionalUpdateNeeds {
  app: ShellApp;
  registry: BridgeRegistry;
  config: Pick<Config, 'updateHosts'>;
  updater: Updater;
  versionFolder: VersionFolder;
  mandatory: Pick<MandatoryUpdate, 'isRunning'>;
}

/** A newer version that people install when they like. It comes beside the work, and every page hears how far it is. */
export class OptionalUpdate {
  private state: UpdateState = { status: 'idle', info: null };
  /** Where the last check has found it. */
  private address?: string;
  /** What the policy says of the package that is being fetched. */
  private expectedSha256?: string;
  private verification?: Promise<void>;

  constructor(private readonly needs: OptionalUpdateNeeds) {
    this.followUpdater();
  }

  getState(): UpdateState {
    return this.state;
  }

  /** It has been checked and may be installed. */
  get isReady(): boolean {
    return this.state.status === 'ready-to-install';
  }

  /** What was offered before and no longer is can't be downloaded any more. */
  offer(decision: GuardDecision): void {
    this.address = decision.kind === 'rollout' ? decision.downloadUrl : undefined;
  }

  /** Ends when the new version lies on the disk and has been checked; an event tells whether it may be installed. */
  async download(): Promise<void> {
    const { updater, versionFolder, config, mandatory } = this.needs;
    if (mandatory.isRunning) throw new Error('正在准备必须安装的更新');
    if (this.state.status === 'ready-to-install') {
      this.broadcast({ type: 'ready-to-install', info: this.state.info, verify: 'skipped' });
      return;
    }
    const { updateManifestUrl, packageSha256 } = versionFolder.readPolicyCache()?.policy ?? {};
    if (!this.address) throw new Error('无可用的更新下载地址，请先检查更新');
    const feed = feedBaseUrl(updateManifestUrl, this.address);
    assertTrustedUpdateSource(feed, config.updateHosts);
    this.address = feed;
    this.expectedSha256 = packageSha256;
    if (!(await updater.check(feed))) throw new Error('未发现可下载的更新包');
    await updater.download();
    await this.verification;
  }

  quitAndInstall(): void {
    const { status, info } = this.state;
    if (status !== 'ready-to-install') throw new HostFailure('update/unchecked');
    this.needs.updater.quitAndInstall(info.version);
  }

  private followUpdater(): void {
    const { updater, mandatory } = this.needs;
    updater.checking.on(() => {
      log.info('[upgradeService] checking-for-update');
      this.broadcast({ type: 'checking' });
    });
    updater.available.on(info => {
      log.info('[upgradeService] update-available:', info.version);
      this.broadcast({ type: 'available', info });
    });
    updater.notAvailable.on(() => {
      log.info('[upgradeService] update-not-available');
      this.broadcast({ type: 'not-available' });
    });
    updater.progress.on(progress => this.broadcast({ type: 'progress', progress }));
    updater.downloaded.on((info, file) => {
      if (mandatory.isRunning) return;
      log.info('[upgradeService] update-downloaded:', info.version);
      this.broadcast({ type: 'downloaded', info });
      this.verification = this.verify(info, file);
    });
    updater.failed.on(error => {
      log.error('[upgradeService] error:', error);
      this.broadcast({ type: 'error', error: error.message });
    });
  }

  private async verify(info: UpdateInfo, file: string): Promise<void> {
    const expected = this.expectedSha256;
    try {
      if (!existsSync(file)) throw new Error('安装包路径不可用，禁止安装');
      if (expected) this.broadcast({ type: 'verifying', info });
      const { status } = verifyPackageHash(expected ? await sha256File(file) : '', expected);
      this.broadcast({ type: 'ready-to-install', info, verify: status });
    } catch (error) {
      const { message } = error as Error;
      log.error('[upgradeService] 安装包校验失败:', message);
      this.broadcast({ type: 'verify-failed', info, error: message });
    }
  }

  /** Pages hear nothing of a mandatory update: its window takes their place. */
  private broadcast(event: UpdateEvent): void {
    if (this.needs.mandatory.isRunning) return;
    this.state = nextState(this.state, event);
    tellPages(this.needs, channels.autoUpdate.eventBroadcast, event);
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
