import { channels } from '../../bridge/channels';
import type { FolderExpansion } from '../../common/folderExpansion';
import type { TransferTaskSnapshot } from '../../common/transferTask';
import type { PlatformAdapter } from '../foundation/platform/PlatformAdapter';
import { localFolderOf } from '../transfer/model/localPaths';
import type { TransferService } from '../transfer/service/TransferService';

interface CutFilesNeeds {
  transfers: Pick<TransferService, 'attempts'>;
  ipc: PlatformAdapter['ipc'];
}

/** A file or folder that was cut, with the files in it that are sent. */
interface CutPath {
  path: string;
  /** By where they lie. */
  sizes: Map<string, number>;
  /** The journeys of those that aren't in the cloud yet. */
  left: Set<string>;
}

/**
 * Files and folders that were cut in the file manager and pasted here. Each goes to the trash when all that lies in it is
 * in the cloud. What is skipped, fails or is canceled stays where it is; another try may still bring it there.
 */
export class CutFiles {
  /** By journey, which a task keeps when it goes on under another id. */
  private readonly waiting = new Map<string, CutPath>();
  private readonly begunAt = Date.now();
  /** A folder's first files may be in the cloud before its last ones are found. */
  private early: Set<string> | undefined = new Set();
  private readonly stop: () => void;

  constructor(private readonly needs: CutFilesNeeds) {
    this.stop = needs.transfers.attempts.follow({
      onAttemptResult: ({ journeyId, result }) => {
        if (result === 'success') this.arrive(journeyId);
      },
    });
  }

  /** These paths are on their way, as these tasks. */
  readonly follow = (paths: string[], tasks: TransferTaskSnapshot[]): void => {
    const cut = new Map(
      paths.map((path): [string, CutPath] => [path, { path, sizes: new Map(), left: new Set() }]),
    );
    for (const { id, localFilePath = '', totalBytes } of tasks) {
      const owner = ownerOf(localFilePath, cut);
      if (!owner) continue;
      owner.sizes.set(localFilePath, totalBytes);
      if (this.early?.has(id)) continue;
      owner.left.add(id);
      this.waiting.set(id, owner);
    }
    for (const each of cut.values()) void this.trashWhenWhole(each);
  };

  /** No more paths come. */
  seal(): void {
    this.early = undefined;
    if (!this.waiting.size) this.stop();
  }

  private arrive(journeyId: string): void {
    this.early?.add(journeyId);
    const cut = this.waiting.get(journeyId);
    if (!cut) return;
    this.waiting.delete(journeyId);
    cut.left.delete(journeyId);
    void this.trashWhenWhole(cut);
    if (!this.early && !this.waiting.size) this.stop();
  }

  private async trashWhenWhole({ path, sizes, left }: CutPath): Promise<void> {
    if (left.size) return;
    const { ipc } = this.needs;
    // Files may have come or changed since they were sent.
    const [now] = await ipc.invoke(channels.fs.expandFolders, [path]);
    const isWhole = now && filesIn(path, now)?.every(([file, size]) => sizes.get(file) === size);
    if (isWhole && (now.changedAt ?? 0) <= this.begunAt) await ipc.invoke(channels.fs.trashFiles, [path]);
  }
}

function ownerOf(file: string, cut: ReadonlyMap<string, CutPath>): CutPath | undefined {
  for (let at = file, above = ''; at !== above; at = localFolderOf(at)) {
    const owner = cut.get(at);
    if (owner) return owner;
    above = at;
  }
  return undefined;
}

/** With their sizes; none when some can't be read. */
function filesIn(path: string, now: FolderExpansion): [file: string, size?: number][] | undefined {
  if (now.errorMessage !== undefined || now.entryErrors) return undefined;
  if (!now.isDirectory) return [[path, now.fileSize]];
  return now.files.map(({ absolutePath, size }) => [absolutePath, size]);
}
