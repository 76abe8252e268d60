import { randomUUID } from 'node:crypto';
import { chmodSync, existsSync, mkdirSync, readdirSync, rmSync } from 'node:fs';
import path from 'node:path';
import { channels } from '../../bridge/channels';
import type { NativeOpenStatus, NativeOpenTarget } from '../../common/nativeOpen';
import type { ShellPage } from '../../shell/types';
import type { BridgeRegistry } from '../bridge/registry';
import { createMainLogger } from '../log/logger';
import type { DownloadService } from '../transfer/download/DownloadService';
import type { TransferMembership } from '../transfer/TransferMembership';
import { failedOpening } from './failedOpening';
import { fetchWorkFile } from './fetchWorkFile';
import { NoProgram, type OpenHelper } from './programs/OpenHelper';

const log = createMainLogger('safe-open');

interface SafeBoxCopiesNeeds {
  /** Nothing else lies there. */
  folder: string;
  registry: Pick<BridgeRegistry, 'push'>;
  engines: { getDownloadService(): DownloadService };
  membership: TransferMembership;
  openHelper: Pick<OpenHelper, 'doOpenWait'>;
}

interface Copy {
  fileSha1: string;
  folder: string;
  stop: AbortController;
  file: Promise<string>;
  /** For all clicks until an application has it. */
  opening?: Promise<void>;
}

/**
 * Files of the safe box for applications of this machine. Nothing saved in them could go back, so nobody can save there,
 * nor beside them: it would go with the copy.
 * The page says when the box closes; they also go with the page, with the account and with the client.
 */
export class SafeBoxCopies {
  /** By the cloud file's id. */
  private readonly copies = new Map<string, Copy>();
  private readonly followedPages = new WeakSet<ShellPage>();

  constructor(private readonly needs: SafeBoxCopiesNeeds) {}

  /** How it went is told by the status; it fails only when no program takes the file. */
  async open(page: ShellPage, target: NativeOpenTarget): Promise<void> {
    this.endWith(page);
    const onStatus = (status: NativeOpenStatus) =>
      this.needs.registry.push(page, channels.nativeOpen.status, status);
    const copy = this.copyOf(target, onStatus);
    copy.opening ??= this.handOver(copy, target, onStatus).finally(() => {
      copy.opening = undefined;
    });
    return copy.opening;
  }

  /** Answers whether there was one. */
  remove(fileId: string): boolean {
    const copy = this.copies.get(fileId);
    if (!copy) return false;
    this.copies.delete(fileId);
    copy.stop.abort();
    // A download that is under way writes until it has ended.
    void copy.file.catch(() => {}).then(() => removeFolder(copy.folder));
    return true;
  }

  /** Also what an earlier run has left. */
  removeAll(): void {
    for (const fileId of [...this.copies.keys()]) this.remove(fileId);
    removeFolder(this.needs.folder);
  }

  /** The page alone knows that the box is open. */
  private endWith(page: ShellPage): void {
    if (this.followedPages.has(page)) return;
    this.followedPages.add(page);
    page.navigated.on(() => this.removeAll());
    page.closed.once(() => this.removeAll());
  }

  /** The one that is there already, unless the cloud has another content. */
  private copyOf(target: NativeOpenTarget, onStatus: (status: NativeOpenStatus) => void): Copy {
    const { fileId, fileSha1 } = target;
    const known = this.copies.get(fileId);
    if (known?.fileSha1 === fileSha1) return known;
    this.remove(fileId);
    const folder = path.join(this.needs.folder, randomUUID());
    const stop = new AbortController();
    const file = this.fetch(target, folder, { signal: stop.signal, onStatus });
    const copy = { fileSha1, folder, stop, file };
    this.copies.set(fileId, copy);
    return copy;
  }

  private async handOver(
    copy: Copy,
    { fileId, fileName }: NativeOpenTarget,
    onStatus: (status: NativeOpenStatus) => void,
  ): Promise<void> {
    try {
      const file = await copy.file;
      copy.stop.signal.throwIfAborted();
      onStatus({ fileId, status: 'opening' });
      await this.needs.openHelper.doOpenWait(file);
      onStatus({ fileId, fileName, status: 'watching' });
    } catch (error) {
      if (copy.stop.signal.aborted) return onStatus({ fileId, fileName, status: 'cancelled' });
      this.remove(fileId);
      const failure = failedOpening(error);
      // Its message may name the file.
      log.error(`[safe-open] failed: fileId=${fileId}, code=${failure.errorCode}`);
      onStatus({ fileId, fileName, ...failure });
      if (error instanceof NoProgram) throw error;
    }
  }

  private async fetch(
    target: NativeOpenTarget,
    folder: string,
    way: { signal: AbortSignal; onStatus(status: NativeOpenStatus): void },
  ): Promise<string> {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    const file = await fetchWorkFile(target, folder, { ...this.needs, ...way });
    chmodSync(file, 0o400);
    chmodSync(folder, 0o500);
    return file;
  }
}

/** An application may hold a file fast; then the next occasion takes it. */
function removeFolder(folder: string): void {
  if (!existsSync(folder)) return;
  try {
    chmodSync(folder, 0o700);
    for (const entry of readdirSync(folder, { withFileTypes: true })) {
      if (entry.isDirectory()) removeFolder(path.join(folder, entry.name));
    }
    rmSync(folder, { recursive: true, force: true });
  } catch (error) {
    log.warn(`[safe-open] a copy could not be removed: ${(error as NodeJS.ErrnoException).code}`);
  }
}
