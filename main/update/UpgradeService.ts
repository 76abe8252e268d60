import type { UpdateCheck, UpdateInfo, UpdateState } from '../../common/updateRecords';

/** The client's own updates. None is looked for yet. */
export class UpgradeService {
  /** An update that has to be installed before anything else. */
  isMandatoryUpdatePending(): boolean {
    return false;
  }

  /** False when start-up is over because a mandatory update is being installed. */
  async initUpgradeService(): Promise<boolean> {
    return true;
  }

  async checkForUpdates(): Promise<UpdateInfo | null> {
    return null;
  }

  async checkForUpdatesSilent(): Promise<UpdateCheck> {
    return { hasUpdate: false };
  }

  async downloadUpdate(): Promise<void> {}

  getState(): UpdateState {
    return { status: 'idle', info: null };
  }

  quitAndInstall(_silent: boolean, _runAfter: boolean): void {
    throw new Error('安装包尚未完成校验');
  }

  async manualCheck(): Promise<void> {}
}
