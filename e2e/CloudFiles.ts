import { CloudClient } from '../cloud/CloudClient';
import { downloadFile } from '../cloud/downloadFile';
import { type FileEntry, harbelOrdiskClient } from '../common/wire/harbelOrdiskClient';

const { DiskUserInfoGet, DiskDirFileInfoList } = harbelOrdiskClient;

/** The files of an account as another client of it sees them. */
export class CloudFiles {
  private constructor(
    readonly cloud: CloudClient,
    private readonly mainDirKey: string,
  ) {}

  static async of(port: number, account: number | 'new'): Promise<CloudFiles> {
    const cloud = new CloudClient(port);
    await cloud.signIn(account);
    const { main_dir_key } = await cloud.call(DiskUserInfoGet, {});
    return new CloudFiles(cloud, main_dir_key);
  }

  /** A file of the main folder. */
  async find(name: string): Promise<FileEntry> {
    const { FileItem_items } = await this.cloud.call(DiskDirFileInfoList, {
      dir_key: this.mainDirKey,
      load_type: 1,
      local_version: '',
      count: 500,
    });
    const file = FileItem_items.find(({ filename }) => filename === name);
    if (!file) throw new Error(`The cloud has no ${name}`);
    return file;
  }

  contentOf({ file_id, pdir_key }: FileEntry): Promise<Buffer> {
    return downloadFile(this.cloud, pdir_key, file_id);
  }
}
