/** The client's own updates. */
export class UpgradeService {
  /** An update that has to be installed before anything else. */
  isMandatoryUpdatePending(): boolean {
    return false;
  }

  /** False when start-up is over because a mandatory update is being installed. */
  async initUpgradeService(): Promise<boolean> {
    return true;
  }

  async checkForUpdates(): Promise<void> {}

  async manualCheck(): Promise<void> {}
}
