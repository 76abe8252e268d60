import {
  type DirEntry,
  type DirListAnswer,
  type FileEntry,
  harbelOrdiskClient,
  type UserInfoAnswer,
} from '../../common/wire/harbelOrdiskClient';
import type { RequestService } from '../../renderer/foundation/request/RequestService';

const { DiskUserInfoGet, DiskDirFileInfoList } = harbelOrdiskClient;

/** Finds what a path of the drive leads to; "/" is the main folder. */
export class CloudFolders {
  constructor(private readonly service: RequestService) {}

  async folder(path: string): Promise<Pick<DirEntry, 'dir_key' | 'pdir_key' | 'dir_name'>> {
    const account = await this.service.webapp({ ...DiskUserInfoGet, data: {} });
    const { main_dir_key, root_dir_key } = account as UserInfoAnswer;
    let folder = { dir_key: main_dir_key, pdir_key: root_dir_key, dir_name: '' };
    for (const name of path.split('/').filter(Boolean)) {
      const found = (await this.list(folder.dir_key)).folders.find(({ dir_name }) => dir_name === name);
      if (!found) throw new Error(`The drive has no folder ${path}.`);
      folder = found;
    }
    return folder;
  }

  /** The file of that path, or all files of the folder. */
  async files(path: string): Promise<FileEntry[]> {
    const at = path.lastIndexOf('/');
    const around = await this.list((await this.folder(path.slice(0, at))).dir_key);
    const file = around.files.find(({ filename }) => filename === path.slice(at + 1));
    return file ? [file] : (await this.list((await this.folder(path)).dir_key)).files;
  }

  private async list(dirKey: string) {
    const files = [];
    const folders = [];
    for (let version = ''; ; ) {
      const page = (await this.service.webapp({
        ...DiskDirFileInfoList,
        data: { dir_key: dirKey, load_type: 1, local_version: version, count: 500 },
      })) as DirListAnswer;
      files.push(...page.FileItem_items);
      folders.push(...page.DirItem_items);
      version = page.server_version;
      if (page.finish_flag) return { files, folders };
    }
  }
}
