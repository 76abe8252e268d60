import { statSync } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { HostFailure } from '../../../common/hostFailure';
import { signalAfter } from '../../../common/limit';
import type { UpdateInfo, UpdateProgress } from '../../../common/updateRecords';
import { compareInstallation } from '../../../common/version/installationVersion';
import { assertTrustedUpdateSource } from '../../../common/version/updateSource';
import { Signal } from '../../../shell/signal';
import type { SessionResponse, ShellApp, ShellSession } from '../../../shell/types';
import { createMainLogger } from '../../log/logger';
import type { Installation } from './Installation';
import { type FetchPart, freeBytes, PackageFile } from './PackageFile';
import { manifestName, type Release, readManifest } from './releaseManifest';
import { unpackInThread } from './unpackInThread';

const log = createMainLogger('updater');

const largestManifest = 64 * 1024;
const longestSilenceMs = 30_000;

interface UpdaterNeeds {
  app: Pick<ShellApp, 'quit' | 'relaunch' | 'willQuit'>;
  session: Pick<ShellSession, 'request'>;
  userData: string;
  installation: Installation | undefined;
  trustedHosts: string[];
  longestSilenceMs?: number;
}

/**
 * Brings newer versions of an installed client from a feed onto the disk, and puts one in place when it is told to.
 * It takes only what the release key has signed, and never a version that is older.
 */
export class Updater {
  readonly checking = new Signal();
  readonly available = new Signal<[info: UpdateInfo]>();
  readonly notAvailable = new Signal();
  readonly progress = new Signal<[progress: UpdateProgress]>();
  /** The version lies complete on the disk; the package is kept beside it until it runs. */
  readonly downloaded = new Signal<[info: UpdateInfo, file: string]>();
  readonly failed = new Signal<[error: Error]>();
  private found?: { release: Release; feed: string };
  private running?: { sha256: string; result: Promise<void>; abort: AbortController };

  constructor(private readonly needs: UpdaterNeeds) {}

  /** Answers the version that the feed offers, if it may take the running one's place. */
  async check(feed: string): Promise<string | undefined> {
    this.checking.emit();
    return this.telling(async () => {
      const release = await this.readFeed(feed);
      if (!this.isUpdateAvailable(release)) {
        this.found = undefined;
        this.notAvailable.emit();
        return undefined;
      }
      this.found = { release, feed };
      this.available.emit(infoOf(release));
      return release.version;
    });
  }

  /** Of what the last check has found. Whoever asks for the same while it comes shares it. */
  async download(): Promise<void> {
    const { found } = this;
    if (!found) throw new Error('未发现可下载的更新包');
    const { sha256 } = found.release;
    if (this.running?.sha256 === sha256) return this.running.result;
    const before = this.running;
    before?.abort.abort();
    const abort = new AbortController();
    const result = this.telling(async () => {
      // Two would write into the same folders.
      await before?.result.catch(() => {});
      await this.bring(found.release, found.feed, abort.signal);
    }).finally(() => {
      if (this.running?.abort === abort) this.running = undefined;
    });
    this.running = { sha256, result, abort };
    return result;
  }

  /** By an ordinary quit, in which everything is saved. The new version starts by itself. */
  quitAndInstall(version: string): void {
    const { app, installation } = this.needs;
    if (!installation?.has(version)) throw new HostFailure('update/unchecked');
    // The last listener: all files are closed by then.
    app.willQuit.once(() => {
      try {
        installation.switchTo(version);
      } catch (error) {
        log.error('[updater] the old version stays:', error);
      }
    });
    app.relaunch();
    app.quit();
  }

  private async telling<Value>(work: () => Promise<Value>): Promise<Value> {
    try {
      return await work();
    } catch (error) {
      this.failed.emit(error as Error);
      throw error;
    }
  }

  private isUpdateAvailable({ version, platform, arch }: Release): boolean {
    const { installation } = this.needs;
    return (
      Boolean(installation?.isWritable) &&
      platform === process.platform &&
      arch === process.arch &&
      compareInstallation(version, installation!.running.version) > 0
    );
  }

  private async readFeed(feed: string): Promise<Release> {
    const { installation } = this.needs;
    if (!installation?.isWritable) throw new Error('当前系统不支持自动更新');
    const { status, body } = await this.get(`${feed}/${manifestName}`, { to: largestManifest - 1 });
    if (status !== 200 && status !== 206) throw new Error(`更新清单下载失败：HTTP ${status}`);
    if (body.length >= largestManifest) throw new Error('更新清单过大');
    return readManifest(new TextDecoder().decode(body), installation.running.updateKey);
  }

  private async bring(release: Release, feed: string, signal: AbortSignal): Promise<void> {
    const installation = this.needs.installation as Installation;
    const { version, size, file: name } = release;
    const file = new PackageFile(this.needs.userData, release);
    const isUnpacked = installation.holds(version, release.sha256);
    await this.assertRoom(release, file, isUnpacked);
    const getPart: FetchPart = async (from, to) => {
      const { status, body } = await this.get(`${feed}/${name}`, { from, to }, signal);
      if (status !== 206 || !body.length || body.length > to - from + 1) {
        throw new Error(`更新包下载失败：HTTP ${status}`);
      }
      return body;
    };
    const began = performance.now();
    let first: number | undefined;
    try {
      const opened = await file.fetch(getPart, transferred => {
        first ??= transferred;
        const seconds = (performance.now() - began) / 1000;
        this.progress.emit({
          bytesTransferred: transferred,
          totalBytes: size,
          percent: (100 * transferred) / size,
          bytesPerSecond: Math.round((transferred - first) / seconds),
        });
      });
      try {
        if (!isUnpacked) await this.unpack(opened.fd, release, signal);
      } finally {
        await opened.close();
      }
    } catch (error) {
      if (isDiskFull(error)) await file.remove();
      throw error;
    }
    this.downloaded.emit(infoOf(release), file.path);
  }

  private async unpack(fd: number, { version, sha256 }: Release, signal: AbortSignal): Promise<void> {
    const installation = this.needs.installation as Installation;
    const draft = installation.draft();
    await unpackInThread(fd, draft, signal);
    await installation.add(draft, version, sha256);
  }

  private async assertRoom(release: Release, file: PackageFile, isUnpacked: boolean): Promise<void> {
    const { userData, installation } = this.needs;
    await mkdir(userData, { recursive: true });
    const places = [
      { folder: userData, bytes: release.size - (await file.received()) },
      { folder: (installation as Installation).versions, bytes: isUnpacked ? 0 : release.unpackedSize },
    ];
    for (const { folder } of places) {
      const { dev } = statSync(folder);
      const wanted = places
        .filter(place => statSync(place.folder).dev === dev)
        .reduce((sum, { bytes }) => sum + bytes, 0);
      if (wanted > 0 && (await freeBytes(folder)) < wanted) throw new Error('磁盘空间不足，无法更新');
    }
  }

  /** Nothing is sent to an address that updates may not come from, also not by a redirect. */
  private async get(
    url: string,
    { from = 0, to }: { from?: number; to: number },
    signal?: AbortSignal,
  ): Promise<SessionResponse> {
    const { session, trustedHosts, longestSilenceMs: limitMs = longestSilenceMs } = this.needs;
    assertTrustedUpdateSource(url, trustedHosts);
    const timeout = signalAfter(limitMs);
    return session.request({
      url,
      method: 'GET',
      headers: { range: `bytes=${from}-${to}`, 'cache-control': 'no-cache' },
      cookie: '',
      signal: signal ? AbortSignal.any([timeout, signal]) : timeout,
      redirect: async target => {
        assertTrustedUpdateSource(target, trustedHosts);
        return { cookie: '' };
      },
    });
  }
}

const infoOf = ({ version, releaseDate, releaseNotes }: Release): UpdateInfo => ({
  version,
  releaseDate: releaseDate || new Date().toISOString(),
  ...(releaseNotes && { releaseNotes }),
});

const isDiskFull = (error: unknown) =>
  ['ENOSPC', 'EDQUOT'].includes((error as NodeJS.ErrnoException).code ?? '');
