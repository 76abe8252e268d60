import { harbelShare } from '../../common/wire/harbelShare';
import { harbelShareDir as commands } from '../../common/wire/harbelShareDir';
import type { CloudClient } from './CloudClient';

/** A share group as one account uses it, for tests. The claims in its requests are as clients send them. */
export class GroupClient {
  constructor(
    readonly user: CloudClient,
    readonly key: string,
    readonly owner: number,
  ) {}

  static async create(user: CloudClient, dir_name: string): Promise<GroupClient> {
    await user.call(commands.ShareDirDirCreate, { dir_name, dir_desc: '', dir_type: 0 });
    const { dir_item } = (await user.call(commands.ShareDirDirList, { load_type: 0 })).dir_list[0]!;
    return new GroupClient(user, dir_item.dir_key, dir_item.ext_info.owner_uin);
  }

  /** The same group for another account. */
  for(user: CloudClient): GroupClient {
    return new GroupClient(user, this.key, this.owner);
  }

  async list(folder = this.key, start = 0, count = 100) {
    const dir = { dir_key: folder, get_type: 0, start, count, sort_field: 2 };
    const dir_list = [{ ...dir, reverse_order: false, get_abstract_url: true }];
    const { disk_dir_batch_list_msg_rsp: answer } = await this.user.call(commands.ShareDirAllList, {
      disk_dir_batch_list_msg_req: { pdir_key: '', dir_list },
      owner: this.claim,
    });
    return answer.dir_list[0]!;
  }

  async names(folder = this.key): Promise<string[]> {
    const { dir_list, file_list } = await this.list(folder);
    return [...dir_list.map(({ dir_name }) => dir_name), ...file_list.map(({ filename }) => filename)];
  }

  /** With an invitation's key. Answers the status of the page. */
  join = async (key: string) => (await this.user.ask(`/s/${key}/join`, { method: 'POST', body: '' })).status;

  /** Answers the link's key. */
  async invite(): Promise<string> {
    const { share_key } = await this.user.call(harbelShare.HarbelShareAddV2, {
      file_list: [],
      dir_list: [{ pdir_key: '', dir_key: this.key, owner_uin: this.owner }],
      note_list: [],
      share_type: 1,
      share_name: '',
    });
    return share_key;
  }

  /** Dissolves the owner's group. */
  leave = () =>
    this.user.call(commands.ShareDirDirDelete, { dir_key: this.key, pdir_key: '', owner: this.claim });

  rename = (key: string, dst_filename: string) =>
    this.user.call(commands.ShareDirFileModify, {
      ...this.fileOf(key),
      src_filename: '',
      dst_filename,
      modify_type: 0,
      owner: this.claim,
    });

  remove = (...keys: string[]) =>
    this.user.call(commands.ShareDirDirFileBatchDelete, {
      file_list: keys.map(key => this.fileOf(key)),
      owner: this.claim,
    });

  async clear(): Promise<void> {
    const { dir_list, file_list } = await this.list();
    await this.remove(...dir_list.map(({ dir_key }) => dir_key), ...file_list.map(({ file_id }) => file_id));
  }

  copyIn = (files: string[], dirs: string[] = []) =>
    this.user.call(commands.ShareDirDirFileCopyFromHarbel, {
      src_pdir_key: '',
      src_ppdir_key: '',
      file_list: files.map(key => this.fileOf(key)),
      dir_list: dirs.map(dir_key => ({ ppdir_key: '', pdir_key: '', dir_key, dir_name: '' })),
      dst_pdir_key: this.key,
      dst_ppdir_key: '',
      dst_owner_uin: this.owner,
      owner: this.claim,
    });

  copyOut = (keys: string[], dst_pdir_key: string) =>
    this.user.call(commands.ShareDirDirFileCopyToHarbel, {
      src_pdir_key: this.key,
      src_ppdir_key: '',
      file_list: keys.map(key => this.fileOf(key)),
      dst_pdir_key,
      dst_ppdir_key: '',
      owner: this.claim,
    });

  private get claim() {
    return { share_root_dir_uin: this.owner, share_root_dir_key: this.key };
  }

  private fileOf = (file_id: string) => ({ ppdir_key: '', pdir_key: this.key, file_id, filename: '' });
}
