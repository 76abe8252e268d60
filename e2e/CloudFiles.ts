import type { CloudClient } from '../cloud/client/CloudClient';
import { downloadFile } from '../cloud/client/downloadFile';
import { type FileEntry, harbelOrdiskClient } from '../common/wire/harbelOrdiskClient';
import { demoAccount } from './client';

const { DiskUserInfoGet, DiskDirFileInfoList, DiskDirFileBatchDeleteEx, DiskRecycleClear } =
  harbelOrdiskClient;

/** The files of the demo account as another client of it sees them. */
export class CloudFiles {
  private constructor(
    readonly cloud: CloudClient,
    private readonly mainDirKey: string,
  ) {}

  static async of(cloud: CloudClient): Promise<CloudFiles> {
    await cloud.signIn(demoAccount);
    const { main_dir_key } = await cloud.call(DiskUserInfoGet, {});
    return new CloudFiles(cloud, main_dir_key);
  }

  /** A file of the main folder. */
  async find(name: string): Promise<FileEntry> {
    const { files } = await this.list();
    const file = files.find(({ filename }) => filename === name);
    if (!file) throw new Error(`The cloud has no ${name}`);
    return file;
  }

  contentOf({ file_id, pdir_key }: FileEntry): Promise<Buffer> {
    return downloadFile(this.cloud, pdir_key, file_id);
  }

  /** What lies below the main folder: the SHA-1 of each file by its path, and an empty text for each folder. */
  async tree(): Promise<Record<string, string>> {
    const tree: Record<string, string> = {};
    const add = (path: string, content: string) => {
      if (path in tree) throw new Error(`The cloud has two of ${path}`);
      tree[path] = content;
    };
    const read = async (dirKey: string, above: string) => {
      const { folders, files } = await this.list(dirKey);
      for (const { filename, file_sha } of files) add(above + filename, file_sha);
      for (const { dir_key, dir_name } of folders) {
        add(above + dir_name, '');
        await read(dir_key, `${above}${dir_name}/`);
      }
    };
    await read(this.mainDirKey, '');
    return tree;
  }

  /** Deletes everything for good. */
  async clear(): Promise<void> {
    const pdir_key = this.mainDirKey;
    const { folders, files } = await this.list();
    if (!folders.length && !files.length) return;
    await this.cloud.call(DiskDirFileBatchDeleteEx, {
      dir_list: folders.map(({ dir_key }) => ({ dir_key, pdir_key })),
      file_list: files.map(({ file_id }) => ({ file_id, pdir_key })),
    });
    await this.cloud.call(DiskRecycleClear, {});
  }

  /** The names of all files and folders in a folder, in order. */
  async namesIn(dirKey?: string): Promise<string[]> {
    const { folders, files } = await this.list(dirKey);
    return [...folders.map(folder => folder.dir_name), ...files.map(file => file.filename)].toSorted();
  }

  /** What lies in a folder, which is the main one unless its key is given. */
  async list(dir_key = this.mainDirKey) {
    const { DirItem_items: folders = [], FileItem_items: files = [] } = await this.cloud.call(
      DiskDirFileInfoList,
      { dir_key, load_type: 1, local_version: '', count: 500 },
    );
    return { folders, files };
  }
}
