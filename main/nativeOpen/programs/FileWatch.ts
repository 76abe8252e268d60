import { statSync } from 'node:fs';
import type { FSWatcher } from 'chokidar';
import type { WatchTimes } from '../../../common/config';
import { createMainLogger } from '../../log/logger';
import { editPathKey } from '../records/editPaths';
import { type FileVersion, fileVersionOf, probeFileStat, sameFileVersion } from '../records/fileVersion';

const log = createMainLogger('native-open:file-watcher');

export interface WatchedFile {
  fileId: string;
  parentDir: string;
  localPath: string;
  /** What is known already; null when nothing is. */
  initialStat: FileVersion | null;
  onChanged(): void;
  /** Another file has come to its folder, and stays there. Heard only while it is watched. */
  onFileBeside(file: string): void;
  /** It has been deleted, renamed or moved away. Nothing more is heard of it. */
  onFileGone(): void;
}

/** Follows one file through all the ways in which editors save: rewritten, replaced, or gone for a moment. */
export class FileWatch {
  private readonly pathKey: string;
  private watcher: Promise<FSWatcher> | undefined;
  private lastReported: FileVersion | null;
  private stableTimer: NodeJS.Timeout | undefined;
  private reviveTimer: NodeJS.Timeout | undefined;
  private isOver = false;
  /** What lay beside the file before is known. */
  private besideSince = Date.now();

  constructor(
    private readonly watched: WatchedFile,
    private readonly times: WatchTimes,
  ) {
    this.pathKey = editPathKey(watched.localPath);
    this.lastReported = watched.initialStat;
  }

  /** From now on changes are heard of by themselves. */
  start(): void {
    if (this.watcher) return;
    const { fileId, parentDir } = this.watched;
    log.info(`[file-watcher] addWatch: fileId=${fileId}, parentDir=${parentDir}`);
    this.watcher = this.watch();
  }

  /** From now on only `look` finds changes. What was heard of already is still reported. */
  rest(): void {
    if (!this.watcher) return;
    this.watcher
      .then(watcher => watcher.close())
      .catch(error => log.warn('[file-watcher] cannot close:', error));
    this.watcher = undefined;
    this.besideSince = Date.now();
    log.info(`[file-watcher] removeWatch: parentDir=${this.watched.parentDir}`);
  }

  /** Finds what has changed since the last report. */
  look(): void {
    if (!this.isAsReported()) void this.hear('add', this.watched.localPath);
  }

  stop(): void {
    this.isOver = true;
    this.clearTimers();
    this.rest();
  }

  /** Reports what has changed without waiting. False when the file isn't there: then its return is awaited. */
  async reportNow(): Promise<boolean> {
    const version = await this.read();
    if (this.isOver) return false;
    if (version) this.report(version);
    else this.checkRevival();
    return Boolean(version);
  }

  private async watch(): Promise<FSWatcher> {
    const { watch } = await import('chokidar');
    const { pollMs, settleMs } = this.times;
    // The first "add" alone tells of a save that came between `initialStat` and now.
    const watcher = watch(this.watched.parentDir, {
      depth: 0,
      usePolling: true,
      interval: pollMs,
      binaryInterval: pollMs,
      awaitWriteFinish: { stabilityThreshold: settleMs, pollInterval: Math.min(100, settleMs) },
    });
    watcher.on('all', (kind, path) => void this.hear(kind, path));
    watcher.on('raw', (_kind, path) => void this.hearRaw(path));
    watcher.on('error', error => log.warn('[file-watcher] watching failed:', error));
    return watcher;
  }

  private async hear(kind: string, path: string): Promise<void> {
    if (kind === 'unlinkDir' && editPathKey(path) === editPathKey(this.watched.parentDir)) {
      this.checkRevival();
      return;
    }
    if (editPathKey(path) !== this.pathKey) {
      if (kind === 'add') this.checkBeside(path);
      return;
    }
    if (kind === 'unlink') this.checkRevival();
    if (kind === 'change') await this.reportNow();
    if (kind === 'add') {
      const version = await this.read();
      if (version) this.checkStability(version);
      else this.checkRevival();
    }
  }

  private async hearRaw(path: unknown): Promise<void> {
    if (typeof path !== 'string' || editPathKey(path) !== this.pathKey) return;
    const version = await this.read();
    if (version) this.checkStability(version);
    else if (version === undefined) this.checkRevival();
  }

  private checkStability(seen: FileVersion): void {
    if (this.isOver || this.stableTimer || sameFileVersion(seen, this.lastReported)) return;
    this.stableTimer = setTimeout(async () => {
      const version = await this.read();
      this.stableTimer = undefined;
      if (this.isOver) return;
      if (!version) this.checkRevival();
      else if (sameFileVersion(version, seen)) this.report(version);
      else this.checkStability(version);
    }, this.times.settleMs);
  }

  /** Some editors remove the file and write it anew. */
  private checkRevival(): void {
    if (this.isOver || this.reviveTimer) return;
    this.reviveTimer = setTimeout(async () => {
      const version = await this.read();
      this.reviveTimer = undefined;
      if (this.isOver) return;
      if (version) this.checkStability(version);
      else if (version === undefined) this.checkRevival();
      else {
        const { fileId, localPath, onFileGone } = this.watched;
        log.info(`[file-watcher] file gone: fileId=${fileId}, localPath=${localPath}`);
        this.stop();
        onFileGone();
      }
    }, 2 * this.times.pollMs);
  }

  /** Looks a moment later, since editors remove their drafts again. The watch may have ended by then. */
  private checkBeside(file: string): void {
    const since = this.besideSince;
    setTimeout(async () => {
      const stat = await probeFileStat(file);
      if (stat && stat.ctimeMs >= since) this.watched.onFileBeside(file);
    }, 2 * this.times.pollMs);
  }

  private report(version: FileVersion): void {
    this.clearTimers();
    if (sameFileVersion(version, this.lastReported)) return;
    this.lastReported = version;
    log.info(`[file-watcher] file changed: fileId=${this.watched.fileId}`);
    this.watched.onChanged();
  }

  /** At once: for hundreds of files that costs less than waking a thread for each. */
  private isAsReported(): boolean {
    try {
      return sameFileVersion(fileVersionOf(statSync(this.watched.localPath)), this.lastReported);
    } catch {
      return false;
    }
  }

  /** Null when there is no file, and nothing when that can't be told. */
  private async read(): Promise<FileVersion | null | undefined> {
    const stat = await probeFileStat(this.watched.localPath);
    return stat && fileVersionOf(stat);
  }

  private clearTimers(): void {
    clearTimeout(this.stableTimer);
    clearTimeout(this.reviveTimer);
    this.stableTimer = undefined;
    this.reviveTimer = undefined;
  }
}
