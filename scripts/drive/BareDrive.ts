/*
 * Sends drive requests straight through the cloud client and keeps no state of its own. A listing
 * supplies the entries that renaming, moving and removing take, since their file_id and pdir_key
 * address the later requests. Those entries aren't changed by a move, so a folder has to be listed
 * again before its files are used from their new place.
 */
import type { CloudClient } from '../../cloud/client/CloudClient';
import { type FileEntry, harbelOrdiskClient } from '../../common/wire/harbelOrdiskClient';

const { DiskDirFileInfoList, DiskDirFileBatchMove, DiskDirFileBatchCopy, DiskDirFileBatchDeleteEx } =
  harbelOrdiskClient;

/** The demo account's drive without a client: the same requests as the client sends, and nothing else. */
export class BareDrive {
  constructor(private readonly cloud: CloudClient) {}

  /** Answers the times in milliseconds, too. */
  async list(dirKey: string): Promise<{ files: FileEntry[]; firstPage: number; whole: number }> {
    const start = performance.now();
    const files: FileEntry[] = [];
    let firstPage: number | undefined;
    // Each page's server_version asks for the next one, and only finish_flag ends the loop. If
    // pages come full, 1,200 files take four requests: 100, 500, 500 and 100.
    for (let version = ''; ; ) {
      const page = await this.cloud.call(DiskDirFileInfoList, {
        dir_key: dirKey,
        load_type: 1,
        local_version: version,
        count: version ? 500 : 100,
        get_abstract_url: true,
        get_dir_detail_info: true,
      });
      firstPage ??= performance.now() - start;
      files.push(...page.FileItem_items);
      version = page.server_version;
      if (page.finish_flag) return { files, firstPage, whole: performance.now() - start };
    }
  }

  async rename({ pdir_key, file_id }: FileEntry, filename: string): Promise<void> {
    await this.cloud.call(harbelOrdiskClient.DiskFileRename, { pdir_key, file_id, filename });
  }

  async move(files: FileEntry[], target: string): Promise<void> {
    // One batch after the other: 25 files go as 10, 10 and 5, and an empty list sends nothing.
    for (const batch of batchesOf(files, 10))
      await this.cloud.call(DiskDirFileBatchMove, toTarget(batch, target));
  }

  async remove(files: FileEntry[]): Promise<void> {
    const remove = (batch: FileEntry[]) =>
      this.cloud.call(DiskDirFileBatchDeleteEx, {
        dir_list: [],
        file_list: batch.map(({ file_id, pdir_key }) => ({ file_id, pdir_key })),
      });
    // The first batch goes alone, and an empty list still sends one request without files.
    const [first = [], ...rest] = batchesOf(files, 100);
    await remove(first);
    const work = async () => {
      // Nothing is awaited between looking and taking, so no two workers get the same batch. Of
      // 1,000 files, nine batches are left for the four to share.
      for (let batch = rest.shift(); batch; batch = rest.shift()) await remove(batch);
    };
    await Promise.all([work(), work(), work(), work()]);
  }

  /** Copies some picture of the account into the folder. */
  async addPicture(dirKey: string): Promise<void> {
    const { main_dir_key } = await this.cloud.call(harbelOrdiskClient.DiskUserInfoGet, {});
    const picture = await this.findPicture(main_dir_key);
    // The account must hold at least one file with a thumbnail, or there is no entry to copy.
    await this.cloud.call(DiskDirFileBatchCopy, toTarget([picture!], dirKey));
  }

  private async findPicture(dirKey: string): Promise<FileEntry | undefined> {
    const { DirItem_items: folders, FileItem_items: files } = await this.cloud.call(DiskDirFileInfoList, {
      dir_key: dirKey,
      load_type: 1,
      get_abstract_url: true,
    });
    let found = files.find(file => file.thumb_url);
    // A folder's own files come first, then its subfolders in depth. Once one is found, ??= asks
    // no further folder.
    for (const { dir_key } of folders) found ??= await this.findPicture(dir_key);
    return found;
  }
}

const batchesOf = (files: FileEntry[], size: number) =>
  Array.from({ length: Math.ceil(files.length / size) }, (_, at) => files.slice(at * size, (at + 1) * size));

/**
 * Takes the source folder from the first file alone, so the list mustn't be empty and its files
 * must share one folder.
 */
const toTarget = (files: FileEntry[], target: string) => ({
  src_pdir_key: files[0]!.pdir_key,
  dst_pdir_key: target,
  dir_list: [],
  file_list: files.map(({ file_id }) => ({ file_id })),
  file_exist_option: 2,
});
