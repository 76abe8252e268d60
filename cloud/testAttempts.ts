import { hash } from 'node:crypto';
import { expect } from 'vitest';
import { harbelFileInboxClient } from '../common/wire/harbelFileInboxClient';
import { harbelFileLibClient } from '../common/wire/harbelFileLibClient';
import { harbelOrdisk } from '../common/wire/harbelOrdisk';
import { harbelOrdiskClient as drive } from '../common/wire/harbelOrdiskClient';
import { harbelShare } from '../common/wire/harbelShare';
import type { CloudClient } from './client/CloudClient';
import { createFolder } from './client/createFolder';

/** The keys of a folder, and of the folder "inner" and the file "told.txt" in it. */
export interface Keys {
  owner: number;
  folder: string;
  inner: string;
  told: string;
}

type Attempts = Record<string, () => Promise<unknown>>;

export const askToUpload = (
  user: CloudClient,
  pdir_key: string,
  filename: string,
  bytes: Buffer,
  more: object = {},
) =>
  user.call(drive.DiskFileUpload, {
    pdir_key,
    filename,
    file_sha: hash('sha1', bytes),
    file_md5: '',
    file_size: bytes.length,
    ...more,
  });

/** Commands that change what lies in the own drive. */
export function driveCommands(user: CloudClient & { main: string }, { folder, inner, told }: Keys): Attempts {
  const entries = {
    dir_list: [{ dir_key: inner, pdir_key: folder }],
    file_list: [{ file_id: told, pdir_key: folder }],
  };
  const out = { ...entries, src_pdir_key: folder, dst_pdir_key: user.main, file_exist_option: 2 };
  const file = { ppdir_key: '', pdir_key: folder, file_id: told, filename: 'told.txt' };
  const share = { note_list: [], share_type: 0, share_name: 'x' };
  return {
    'rename a folder': () =>
      user.call(drive.DiskDirAttrModify, { pdir_key: folder, dir_key: inner, dst_dir_name: 'x' }),
    'rename a file': () =>
      user.call(drive.DiskFileRename, { pdir_key: folder, file_id: told, filename: 'x' }),
    'move out': () => user.call(drive.DiskDirFileBatchMove, out),
    'move within': () => user.call(drive.DiskDirFileBatchMove, { ...out, dir_list: [], dst_pdir_key: inner }),
    copy: () => user.call(drive.DiskDirFileBatchCopy, out),
    favourite: async () => {
      const { file: done } = await user.call(drive.DiskFileStarSet, {
        file: [file],
        add_star: true,
        to_modify_mtime: false,
      });
      if (done[0]!.ret) throw new Error(`${done[0]!.ret}`);
    },
    'share a folder': () => user.call(harbelShare.HarbelShareAddV2, { ...share, ...entries, file_list: [] }),
    'share a file': () => user.call(harbelShare.HarbelShareAddV2, { ...share, ...entries, dir_list: [] }),
    collect: () =>
      user.call(harbelFileInboxClient.HarbelInboxAdd, {
        dir_item: { ppdir_key: '', pdir_key: folder, dir_key: inner },
      }),
  };
}

/** Commands that show a file or folder, or add to it. */
export function visitCommands(
  user: CloudClient,
  { owner, folder, inner, told }: Keys,
  content: Buffer,
): Attempts {
  const files = [{ file_id: told, pdir_key: folder }];
  const claim = { share_root_dir_uin: String(owner), share_root_dir_key: folder };
  const single = async (answer: Promise<{ file_list: { retcode: number }[] }>) => {
    const [entry] = (await answer).file_list;
    if (entry!.retcode) throw new Error(`${entry!.retcode}`);
    return entry;
  };
  return {
    'list in the drive': () => user.call(drive.DiskDirFileInfoList, { dir_key: folder, load_type: 1 }),
    path: () => user.call(harbelFileLibClient.LibDirPathGet, { dir_key: inner }),
    download: () => single(user.call(drive.DiskFileBatchDownload, { file_list: files, download_type: 0 })),
    'download from a group': () =>
      single(
        user.call(drive.ShareDirFileBatchDownload, { file_list: files, download_type: 0, owner: claim }),
      ),
    'download as a pack': () => {
      const pdir_list = [{ pdir_key: folder, dir_list: [{ dir_key: inner }], file_list: files }];
      return user.call(harbelOrdisk.DiskFilePackageDownload, { pdir_list, zip_filename: 'x' });
    },
    look: () =>
      user.call(drive.DiskFileDocDownloadAbs, {
        file_type: 0,
        pdir_key: folder,
        file_id: told,
        filename: '',
        result_type: 0,
      }),
    play: async () => {
      const request = { method: 'POST', body: { file_id: told } };
      const answer = JSON.parse((await user.ask('/api/v3/transcode/cloud_play_apply', request)).body);
      if (answer.retcode) throw new Error(`${answer.retcode}`);
    },
    'add what is there': () => askToUpload(user, folder, 'told.txt', content),
    replace: () => askToUpload(user, folder, 'told.txt', Buffer.from('other'), { file_exist_option: 1 }),
    'make a folder': () => createFolder(user, folder, 'inner'),
  };
}

/** Nothing must tell that these things exist. */
export async function expectRefusals(attempts: Attempts) {
  for (const [name, attempt] of Object.entries(attempts)) {
    const answer = await attempt().then(
      value => JSON.stringify(value),
      error => error.message as string,
    );
    expect.soft(answer, name).toMatch(/^(1019|1020|1121)\b/);
    expect.soft(answer, name).not.toMatch(/told|inner|group/);
  }
}
