import { harbelOrdiskClient } from '../../common/wire/harbelOrdiskClient';
import type { RequestService } from '../../renderer/foundation/request/RequestService';

const { DiskUserInfoGet, DiskDirFileInfoList } = harbelOrdiskClient;

/** Finds what a path of the drive leads to; "/" is the main folder. */
export class CloudFolders {
  constructor(private readonly service: RequestService) {}

  /** The folder's key. */
  async folder(path: string): Promise<string> {
    let { main_dir_key: key } = await this.service.webapp({ ...DiskUserInfoGet, data: {} });
    for (const name of path.split('/').filter(Boolean)) {
      const found = (await this.list(key)).folders.find(folder => folder.dir_name === name);
      if (!found) throw new Error(`The drive has no folder ${path}.`);
      key = found.dir_key;
    }
    return key;
  }

  /** The file of that path, or all files of the folder. */
  async files(path: string) {
    const at = path.lastIndexOf('/');
    const { files, folders } = await this.list(await this.folder(path.slice(0, at)));
    const name = path.slice(at + 1);
    const file = files.find(each => each.filename === name);
    if (file) return [file];
    const folder = folders.find(each => each.dir_name === name);
    if (name && !folder) throw new Error(`The drive has no ${path}.`);
    return folder ? (await this.list(folder.dir_key)).files : files;
  }

  private async list(dirKey: string) {
    const files = [];
    const folders = [];
    for (let version = ''; ; ) {
      const page = await this.service.webapp({
        ...DiskDirFileInfoList,
        data: { dir_key: dirKey, load_type: 1, local_version: version, count: 500 },
      });
      files.push(...page.FileItem_items);
      folders.push(...page.DirItem_items);
      version = page.server_version;
      if (page.finish_flag) return { files, folders };
    }
  }
}
