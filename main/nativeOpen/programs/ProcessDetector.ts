import { createMainLogger } from '../../log/logger';
import { type RunCommand, runCommand } from './runCommand';

const log = createMainLogger('native-open:process-detector');

const windowsImages: Record<string, string> = {
  'Microsoft Word': 'WINWORD.EXE',
  'Microsoft Excel': 'EXCEL.EXE',
  'Microsoft PowerPoint': 'POWERPNT.EXE',
};

const noTasks = [
  'info: no tasks are running which match the specified criteria.',
  '信息: 没有运行的任务匹配指定标准。',
];

/** Tells whether an editor still runs. */
export class ProcessDetector {
  constructor(
    private readonly platform = process.platform,
    private readonly run: RunCommand = runCommand,
  ) {}

  /** `onConfirmedAbsence` hears when the system itself says that there is no such process. */
  async isAppRunning(appName: string, onConfirmedAbsence: () => void): Promise<boolean> {
    if (this.platform === 'darwin') return this.isRunningOnMac(appName, onConfirmedAbsence);
    if (this.platform === 'win32') return this.isRunningOnWindows(appName, onConfirmedAbsence);
    return false;
  }

  private async isRunningOnMac(appName: string, onConfirmedAbsence: () => void): Promise<boolean> {
    const { code } = await this.run('pgrep', ['-f', appName]);
    const isRunning = code === 0;
    if (code === 1) onConfirmedAbsence();
    log.debug(`[process-detector] macOS pgrep "${appName}": running=${isRunning}`);
    return isRunning;
  }

  private async isRunningOnWindows(appName: string, onConfirmedAbsence: () => void): Promise<boolean> {
    const image = windowsImages[appName];
    if (!image) {
      log.debug(`[process-detector] Windows unknown app: ${appName}`);
      return false;
    }
    const { code, stdout, stderr } = await this.run('tasklist', ['/FI', `IMAGENAME eq ${image}`, '/NH']);
    if (code !== 0) {
      log.debug(`[process-detector] Windows tasklist failed: ${stderr.trim() || code}`);
      return false;
    }
    const isRunning = stdout.includes(image);
    if (!isRunning && !stderr && noTasks.includes(stdout.trim().toLowerCase())) onConfirmedAbsence();
    log.debug(`[process-detector] Windows tasklist "${image}": running=${isRunning}`);
    return isRunning;
  }
}
