/*
 * Walks the folders of one account by calls to the service and flattens them into a single Tree,
 * or empties the account. Both jobs first ask for the key of the main folder, then list folders by
 * their keys. The walk goes depth first, one request after another, and all its levels fill the
 * same tree.
 */
import type { CloudClient } from '../../cloud/CloudClient';
import { harbelOrdiskClient } from '../../common/wire/harbelOrdiskClient';
import type { Tree } from './Tree';

const { DiskUserInfoGet, DiskDirFileInfoList, DiskDirFileBatchDeleteEx, DiskRecycleClear } =
  harbelOrdiskClient;

/** The files of the account, as another client of it sees them. */
export class Drive {
  constructor(private readonly cloud: CloudClient) {}

  async tree(): Promise<Tree> {
    const tree: Tree = {};
    await this.read(await this.mainKey(), '', tree);
    return tree;
  }

  async clear(): Promise<void> {
    const pdir_key = await this.mainKey();
    const { folders, files } = await this.list(pdir_key);
    // With nothing listed neither call is made, so the recycle bin stays as it is, too.
    if (!folders.length && !files.length) return;
    await this.cloud.call(DiskDirFileBatchDeleteEx, {
      dir_list: folders.map(({ dir_key }) => ({ dir_key, pdir_key })),
      file_list: files.map(({ file_id }) => ({ file_id, pdir_key })),
    });
    await this.cloud.call(DiskRecycleClear, {});
  }

  private async mainKey(): Promise<string> {
    return (await this.cloud.call(DiskUserInfoGet, {})).main_dir_key;
  }

  private async read(dirKey: string, path: string, tree: Tree): Promise<void> {
    const { folders, files } = await this.list(dirKey);
    // In "a/" the file "b.txt" becomes "a/b.txt". The main folder passes an empty path, so no path
    // begins with a slash and the result compares directly with that of treeOfDisk.
    for (const { filename, file_sha } of files) add(tree, path + filename, file_sha);
    for (const { dir_key, dir_name } of folders) {
      // Entered before its content is read, so that an empty folder counts as well.
      add(tree, path + dir_name, '');
      await this.read(dir_key, `${path}${dir_name}/`, tree);
    }
  }

  private async list(dir_key: string) {
    const answer = await this.cloud.call(DiskDirFileInfoList, {
      dir_key,
      load_type: 1,
      local_version: '',
      count: 500,
    });
    return { folders: answer.DirItem_items ?? [], files: answer.FileItem_items ?? [] };
  }
}

/**
 * A record would silently keep just the later of two entries with one path.
 */
function add(tree: Tree, path: string, content: string): void {
  if (path in tree) throw new Error(`The cloud has two of ${path}`);
  tree[path] = content;
}
