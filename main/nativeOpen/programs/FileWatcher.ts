import type { WatchTimes } from '../../../common/config';
import { createMainLogger } from '../../log/logger';
import { FileWatch, type WatchedFile } from './FileWatch';
import { systemApp } from './OpenHelper';
import type { ProcessDetector } from './ProcessDetector';

const log = createMainLogger('native-open:file-watcher');

/** So many checks may miss an editor that is only starting. */
const startupGrace = 6;

/** Each costs the host some wake-ups a second, and few systems tell when an editor has closed. */
const watchedAtOnce = 20;

export interface EditorWatch extends WatchedFile {
  appName: string;
  /** The editor has closed; nothing more is heard of the file. */
  onClosed(): void;
}

interface Followed {
  watched: EditorWatch;
  watch: FileWatch;
  processChecks?: NodeJS.Timeout;
}

/** Follows files that editors may have, one a folder: watches those used last, and looks at the others now and then. */
export class FileWatcher {
  /** By folder. Those opened or saved last come last. */
  private readonly followed = new Map<string, Followed>();
  private looks: NodeJS.Timeout | undefined;

  constructor(
    private readonly processDetector: ProcessDetector,
    private readonly times: WatchTimes,
  ) {}

  /** The one used last comes last. */
  addWatches(files: EditorWatch[]): void {
    for (const watched of files) {
      const { parentDir } = watched;
      this.removeWatch(parentDir);
      const onChanged = () => {
        this.noteUse(parentDir);
        watched.onChanged();
      };
      const onFileGone = () => {
        this.removeWatch(parentDir);
        watched.onFileGone();
      };
      const watch = new FileWatch({ ...watched, onChanged, onFileGone }, this.times);
      this.followed.set(parentDir, { watched, watch });
    }
    this.chooseWatched();
    this.looks ??= setInterval(() => {
      for (const { watch } of this.followed.values()) watch.look();
    }, this.times.lookMs);
  }

  /** The file was opened again, or saved. */
  noteUse(parentDir: string): void {
    const file = this.followed.get(parentDir);
    if (!file) return;
    this.followed.delete(parentDir);
    this.followed.set(parentDir, file);
    this.chooseWatched();
  }

  /** Also what was saved a moment ago, in these files or in all. */
  async reportNow(fileIds?: ReadonlySet<string>): Promise<void> {
    const meant = [...this.followed.values()].filter(({ watched }) => fileIds?.has(watched.fileId) ?? true);
    await Promise.all(meant.map(({ watch }) => watch.reportNow()));
  }

  removeWatch(parentDir: string): void {
    const file = this.followed.get(parentDir);
    if (!file) return;
    this.followed.delete(parentDir);
    stopProcessChecks(file);
    file.watch.stop();
  }

  dispose(): void {
    clearInterval(this.looks);
    this.looks = undefined;
    for (const parentDir of this.followed.keys()) this.removeWatch(parentDir);
  }

  private chooseWatched(): void {
    const files = [...this.followed.values()];
    for (const file of files.slice(0, -watchedAtOnce)) {
      stopProcessChecks(file);
      file.watch.rest();
    }
    for (const file of files.slice(-watchedAtOnce)) {
      file.watch.start();
      if (file.watched.appName !== systemApp) file.processChecks ??= this.startProcessChecks(file);
    }
  }

  private startProcessChecks({ watched, watch }: Followed): NodeJS.Timeout {
    const { parentDir, appName, onClosed } = watched;
    let hasSeenRunning = false;
    let missedChecks = 0;
    const check = async () => {
      const isRunning = await this.processDetector.isAppRunning(appName);
      const isCurrent = () => this.followed.get(parentDir)?.watch === watch;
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
      onClosed();
    };
    return setInterval(
      () => check().catch(error => log.warn('[file-watcher] checkProcess failed:', error)),
      this.times.processCheckMs,
    );
  }
}

function stopProcessChecks(file: Followed): void {
  clearInterval(file.processChecks);
  file.processChecks = undefined;
}
