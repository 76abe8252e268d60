import {
  accessSync,
  constants,
  existsSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  renameSync,
  rmSync,
  symlinkSync,
} from 'node:fs';
import { rename, rm, writeFile } from 'node:fs/promises';
import path from 'node:path';
import {
  compareInstallation,
  isInstallationVersion,
  isOlderVersion,
} from '../../../common/version/installationVersion';
import { flush, flushNow } from '../../storage/flush';
import { writeFileWhole } from '../../storage/writeFileWhole';

/** What each installed version says of itself, in the file app.json. */
export interface BuildInfo {
  version: string;
  commit: string;
  /** Signs the releases that may take this one's place. */
  updateKey: string;
}

/** In each version's folder: the launcher that it brings along. */
export const launcherFile = 'harbel.sh';

const isTold = ' told';
/** In each version's folder: the digest of the package that it came in. */
const packageNote = 'package.sha256';

/**
 * An installed client:
 *
 *     harbel                      the launcher, which everybody starts; that of the version that has started last
 *     current  → versions/1.0.0.97
 *     fallback → versions/1.0.0.96    until the new version has started
 *     failed                      names a version that didn't
 *     versions/…                  whole versions, which nobody changes
 */
export class Installation {
  private isStartConfirmed = false;

  constructor(
    readonly home: string,
    readonly running: BuildInfo,
  ) {}

  /** Nothing when the application runs from elsewhere, such as the repository. */
  static of(application: string): Installation | undefined {
    const build = readBuildInfo(application);
    const versions = path.dirname(path.resolve(application));
    return build && path.basename(versions) === 'versions'
      ? new Installation(path.dirname(versions), build)
      : undefined;
  }

  /** Whether updates can be installed, and undone. */
  get isWritable(): boolean {
    try {
      for (const folder of [this.home, this.versions]) accessSync(folder, constants.W_OK);
      return process.env.VD_LAUNCHER === this.launcher;
    } catch {
      return false;
    }
  }

  private get launcher(): string {
    return path.join(this.home, 'harbel');
  }

  get versions(): string {
    return path.join(this.home, 'versions');
  }

  folderOf(version: string): string {
    return path.join(this.versions, version);
  }

  /** Versions are renamed into place when they are whole. */
  has(version: string): boolean {
    return readBuildInfo(this.folderOf(version))?.version === version;
  }

  /** Whether this very package is unpacked already. One that didn't start is unpacked anew. */
  holds(version: string, sha256: string): boolean {
    if (!this.has(version)) return false;
    if (this.isLinked(version)) return true;
    return version !== this.failedVersion && this.packageOf(version) === sha256;
  }

  /** Where a version is unpacked. */
  draft(): string {
    return path.join(this.versions, `.new-${process.pid}`);
  }

  /** Puts an unpacked version in its place, and replaces a broken one there, but never one that somebody may start. */
  async add(draft: string, version: string, sha256: string): Promise<void> {
    if (readBuildInfo(draft)?.version !== version || this.isLinked(version)) {
      await rm(draft, { recursive: true, force: true });
      throw new Error('安装包与更新清单不符');
    }
    await writeFile(path.join(draft, packageNote), sha256, { flush: true });
    await rm(this.folderOf(version), { recursive: true, force: true });
    await rename(draft, this.folderOf(version));
    await flush(this.versions);
  }

  /** From the next start on. The launcher goes back by itself when that start fails. */
  switchTo(version: string): void {
    if (!this.has(version)) throw new Error(`${version} is not installed`);
    const before = this.linked('current');
    // Another client of this installation may have been quicker.
    if (before !== undefined && !isOlderVersion(before, version)) return;
    // The fallback has proven that it starts, and stays; the current version perhaps hasn't yet.
    if (before !== undefined && this.linked('fallback') === undefined) this.link('fallback', before);
    this.link('current', version);
  }

  /** This version has been put in place and hasn't proven itself yet: the launcher takes it back when it fails. */
  get isOnTrial(): boolean {
    return this.linked('fallback') !== undefined && this.isCurrent;
  }

  /** Others run until somebody starts the client anew. */
  get isCurrent(): boolean {
    return this.linked('current') === this.running.version;
  }

  /**
   * This version has shown that it starts: now it stays, and what nobody needs any more goes. Answers the digest of
   * its package when it has taken the place of another.
   */
  async confirmStart(): Promise<string | undefined> {
    if (this.isStartConfirmed || !this.isWritable) return undefined;
    this.isStartConfirmed = true;
    const { version } = this.running;
    if (!this.isCurrent) return undefined;
    const before = this.linked('fallback');
    rmSync(path.join(this.home, 'fallback'), { force: true });
    await flush(this.home);
    const failed = this.failedVersion;
    if (failed !== undefined && !isOlderVersion(version, failed)) {
      rmSync(path.join(this.home, 'failed'), { force: true });
    }
    const names = readdirSync(this.versions);
    const older = names
      .filter(name => isInstallationVersion(name) && isOlderVersion(name, version))
      .sort(compareInstallation);
    // The version that ran before stays: somebody may be starting it. The next lower one may never have run.
    const kept = older.find(name => name === before) ?? older.at(-1);
    const commands = runningCommands();
    // Other clients load some of their files late.
    const isRunning = (name: string) =>
      commands.some(command => command.includes(path.join(this.folderOf(name), 'main')));
    const needless = [
      ...older.filter(name => name !== kept && !isRunning(name)),
      ...names.filter(isAbandonedDraft),
    ];
    for (const name of needless) await rm(path.join(this.versions, name), { recursive: true, force: true });
    this.placeLauncher();
    return before === undefined || before === version ? undefined : this.packageOf(version);
  }

  /** In one step: people can start it at any moment, and the shell of a running client still reads the old one. */
  placeLauncher(): void {
    const own = path.join(this.folderOf(this.running.version), launcherFile);
    if (textOf(own) !== textOf(this.launcher)) writeFileWhole(this.launcher, readFileSync(own), 0o755);
  }

  /** The launcher had to take it back. */
  get failedVersion(): string | undefined {
    const text = this.failure;
    return text && path.basename(text.replace(isTold, ''));
  }

  /** True once after each return to this version. */
  takeFailure(): boolean {
    const text = this.failure;
    if (!text || text.endsWith(isTold)) return false;
    try {
      writeFileWhole(path.join(this.home, 'failed'), text + isTold, 0o644);
      return true;
    } catch {
      return false; // On a full disk it would be told at every start, and some users may not write here.
    }
  }

  private get failure(): string | undefined {
    return textOf(path.join(this.home, 'failed'));
  }

  private packageOf(version: string): string | undefined {
    return textOf(path.join(this.folderOf(version), packageNote));
  }

  private isLinked(version: string): boolean {
    return this.linked('current') === version || this.linked('fallback') === version;
  }

  private linked(name: 'current' | 'fallback'): string | undefined {
    try {
      return path.basename(readlinkSync(path.join(this.home, name)));
    } catch {
      return undefined;
    }
  }

  /** There is never a moment without the link. */
  link(name: 'current' | 'fallback', version: string): void {
    const draft = path.join(this.home, `.${name}-new`);
    rmSync(draft, { force: true });
    symlinkSync(`versions/${version}`, draft);
    renameSync(draft, path.join(this.home, name));
    flushNow(this.home);
  }
}

function textOf(file: string): string | undefined {
  try {
    return readFileSync(file, 'utf8').trim();
  } catch {
    return undefined;
  }
}

export function readBuildInfo(application: string): BuildInfo | undefined {
  const file = path.join(application, 'app.json');
  return existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')) : undefined;
}

/** With their arguments, and of all users. */
const runningCommands = (): string[] =>
  readdirSync('/proc')
    .filter(name => /^\d+$/.test(name))
    .map(pid => textOf(`/proc/${pid}/cmdline`) ?? '');

function isAbandonedDraft(name: string): boolean {
  const pid = Number(/^\.new-(\d+)$/.exec(name)?.[1]);
  if (!pid || pid === process.pid) return false;
  try {
    process.kill(pid, 0);
    return false;
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'ESRCH';
  }
}
