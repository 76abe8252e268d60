import { createMainLogger } from '../../log/logger';
import { FileWatch, type WatchedFile, type WatchTimes } from './FileWatch';
import { systemApp } from './OpenHelper';
import type { ProcessDetector } from './ProcessDetector';

const log = createMainLogger('native-open:file-watcher');

const usualTimes: WatchTimes = { pollMs: 3000, settleMs: 2000, processCheckMs: 10_000 };

/** So many checks may miss an editor that is only starting. */
const startupGrace = 6;

export interface EditorWatch extends WatchedFile {
  appName: string;
  /** The editor has closed; nothing more is heard of the file. */
  onClosed(): void;
  /** As `onClosed`, and before it, when there is no doubt. */
  onConfirmedEditorExit?(): void;
}

/** Watches the work folders of files that are open in editors: one watch a folder. */
export class FileWatcher {
  private readonly watchers = new Map<string, FileWatch>();
  private readonly processCheckTimers = new Map<string, NodeJS.Timeout>();

  constructor(
    private readonly processDetector: ProcessDetector,
    private readonly times = usualTimes,
  ) {}

  addWatch(watched: EditorWatch): void {
    const { fileId, parentDir, appName } = watched;
    this.removeWatch(parentDir);
    const onFileGone = () => {
      this.removeWatch(parentDir);
      watched.onFileGone();
    };
    const watch = new FileWatch({ ...watched, onFileGone }, this.times);
    this.watchers.set(parentDir, watch);
    log.info(`[file-watcher] addWatch: fileId=${fileId}, parentDir=${parentDir}`);
    if (appName === systemApp) {
      log.info(`[file-watcher] skip process check (system open): fileId=${fileId}, watch until file gone`);
    } else this.startProcessChecks(watched, watch);
  }

  removeWatch(parentDir: string): void {
    clearInterval(this.processCheckTimers.get(parentDir));
    this.processCheckTimers.delete(parentDir);
    const watch = this.watchers.get(parentDir);
    if (!watch) return;
    this.watchers.delete(parentDir);
    watch.stop();
    log.info(`[file-watcher] removeWatch: parentDir=${parentDir}`);
  }

  dispose(): void {
    for (const parentDir of this.watchers.keys()) this.removeWatch(parentDir);
  }

  private startProcessChecks(watched: EditorWatch, watch: FileWatch): void {
    const { parentDir, appName, onClosed, onConfirmedEditorExit } = watched;
    let hasSeenRunning = false;
    let missedChecks = 0;
    const check = async () => {
      let isAbsenceConfirmed = false;
      const isRunning = await this.processDetector.isAppRunning(appName, () => {
        isAbsenceConfirmed = true;
      });
      const isCurrent = () => this.watchers.get(parentDir) === watch;
      if (!isCurrent()) return;
      if (isRunning) {
        hasSeenRunning = true;
        missedChecks = 0;
        return;
      }
      if (!hasSeenRunning && ++missedChecks < startupGrace) {
        log.debug(
          `[file-watcher] Office app not running yet during startup grace (${missedChecks}/${startupGrace}): appName=${appName}`,
        );
        return;
      }
      // Its last save may be younger than the last look at the file.
      if (!(await watch.reportNow()) || !isCurrent()) return;
      log.info(`[file-watcher] Office app closed: appName=${appName}, stopping watch`);
      this.removeWatch(parentDir);
      if (isAbsenceConfirmed) onConfirmedEditorExit?.();
      onClosed();
    };
    const timer = setInterval(
      () => check().catch(error => log.warn('[file-watcher] checkProcess failed:', error)),
      this.times.processCheckMs,
    );
    this.processCheckTimers.set(parentDir, timer);
  }
}
