/*
 * Asks the operating system's own process tools whether a named application runs: `pgrep` on
 * macOS, `tasklist` on Windows. Other platforms, failed commands and applications without a known
 * Windows image answer false, so false doesn't prove that the editor has closed.
 */
import { createMainLogger } from '../../log/logger';
import { type RunCommand, runCommand } from '../../runCommand';

const log = createMainLogger('native-open:process-detector');

const windowsImages: Record<string, string> = {
  'Microsoft Word': 'WINWORD.EXE',
  'Microsoft Excel': 'EXCEL.EXE',
  'Microsoft PowerPoint': 'POWERPNT.EXE',
};

/** Tells whether an editor still runs. */
export class ProcessDetector {
  constructor(
    private readonly platform = process.platform,
    private readonly run: RunCommand = runCommand,
  ) {}

  async isAppRunning(appName: string): Promise<boolean> {
    if (this.platform === 'darwin') return this.isRunningOnMac(appName);
    if (this.platform === 'win32') return this.isRunningOnWindows(appName);
    return false;
  }

  private async isRunningOnMac(appName: string): Promise<boolean> {
    // `-f` searches whole command lines, not just process names. `pgrep` exits with a failure when
    // nothing matches, so no error means at least one match.
    const { error } = await this.run('pgrep', ['-f', appName]);
    const isRunning = !error;
    log.debug(`[process-detector] macOS pgrep "${appName}": running=${isRunning}`);
    return isRunning;
  }

  private async isRunningOnWindows(appName: string): Promise<boolean> {
    const image = windowsImages[appName];
    if (!image) {
      log.debug(`[process-detector] Windows unknown app: ${appName}`);
      return false;
    }
    const { stdout, stderr, error } = await this.run('tasklist', ['/FI', `IMAGENAME eq ${image}`, '/NH']);
    if (error) {
      log.debug(`[process-detector] Windows tasklist failed: ${stderr.trim() || error.message}`);
      return false;
    }
    // `tasklist` also succeeds when its filter matches nothing, so the output has to name the
    // image. The comparison heeds case.
    const isRunning = stdout.includes(image);
    log.debug(`[process-detector] Windows tasklist "${image}": running=${isRunning}`);
    return isRunning;
  }
}
