import type {
  BatchCopyAnswer,
  FileUploadRequest,
  harbelOrdiskClient,
} from '../../common/wire/harbelOrdiskClient';
import { userInfoOf } from '../accounts/userInfo';
import type { Cloud } from '../Cloud';
import { documentPreview } from '../contents/documents';
import { downloadLink } from '../contents/downloads';
import { openAddress } from '../contents/onlineDocuments';
import { thumbAddress } from '../contents/thumbs';
import { answerUpload } from '../contents/transfer';
import { list, natural, sha, text, whole } from '../fields';
import { Refusal } from '../refusal';
import type { UploadedFile } from '../store/GrantTable';
import type { DriveNode } from '../store/NodeTable';
import { attempt } from './attempt';
import { batch } from './batch';
import { dirEntry, fileEntry, grandParentOf } from './entries';
import { changesSince, firstPage, nextPage } from './listing';
import type { Rows } from './row';

/** A copy of more entries than this is reported as one that goes on in the background. */
const longCopy = 1000;
const partOfNewFolder = 10 * 60 * 1000;

export const ordiskClientRows: Rows<typeof harbelOrdiskClient> = {
  DiskUserInfoGet: (account, _, cloud) => userInfoOf(account, cloud),

  DiskDirFileInfoList({ uid }, data, cloud) {
    const { nodes, rights, accounts, inboxes } = cloud.store;
    const folder = rights.folder('read', uid, text(data.dir_key));
    inboxes.endExpired(folder.uid);
    // The changes of a folder are counted with those of its owner.
    const now = accounts.get(folder.uid)!.change;
    const asked = { folder, now, count: whole(data.count, { from: 1, to: 500, or: 500 }) };
    const version = text(data.local_version ?? '');
    const start = natural(data.start);
    const listing = !version
      ? firstPage(nodes, asked, start)
      : data.load_type === 0
        ? changesSince(nodes, asked, version)
        : nextPage(nodes, asked, version);
    const options = {
      thumbsFor: data.get_abstract_url ? uid : undefined,
      details: data.get_dir_detail_info,
      guest: folder.uid !== uid,
    };
    return {
      DirItem_items: listing.nodes
        .filter(node => node.is_dir)
        .map(node => dirEntry(node, folder.parent, options)),
      FileItem_items: listing.nodes
        .filter(node => !node.is_dir)
        .map(node => fileEntry(node, folder.parent, cloud, options)),
      finish_flag: listing.finished,
      server_version: listing.version,
      overflow_flag: listing.overflow,
    };
  },

  DiskDirCreate({ uid, main, change }, { pdir_key, dir_name }, cloud, source) {
    const { drive, nodes, activity } = cloud.store;
    const folder = cloud.store.whole(() => {
      const folder = drive.createFolder(uid, text(pdir_key), text(dir_name));
      const isNew = folder.change > change;
      // A folder that comes with everything in it is one row.
      const isPart =
        folder.parent !== main && folder.created - nodes.get(folder.parent)!.created < partOfNewFolder;
      if (isNew && !isPart) activity.record(uid, 'create', source, folder);
      return folder;
    });
    return dirEntry(folder, grandParentOf(folder, cloud));
  },

  DiskDirAttrModify({ uid }, { dir_key, dst_dir_name }, cloud, source) {
    const folder = rename(uid, { key: text(dir_key), isDir: true, name: text(dst_dir_name) }, cloud, source);
    return dirEntry(folder, grandParentOf(folder, cloud));
  },

  DiskFileRename({ uid }, { file_id, filename }, cloud, source) {
    const file = rename(uid, { key: text(file_id), isDir: false, name: text(filename) }, cloud, source);
    return fileEntry(file, grandParentOf(file, cloud), cloud);
  },

  DiskDirFileBatchMove({ uid }, data, cloud, source) {
    const { dirs, files } = batch(data, cloud);
    const keys = [...dirs, ...files];
    const { store } = cloud;
    const target = store.rights.folder('change', uid, text(data.dst_pdir_key));
    store.rights.folder('change', uid, text(data.src_pdir_key), 1121);
    store.whole(() => {
      store.drive.move(uid, keys, target.key);
      for (const key of keys) store.activity.record(uid, 'move', source, store.nodes.get(key)!);
    });
    return {};
  },

  DiskDirFileBatchCopy({ uid }, data, cloud): BatchCopyAnswer {
    const { dirs, files } = batch(data, cloud);
    const { store } = cloud;
    const target = store.rights.folder('change', uid, text(data.dst_pdir_key));
    store.rights.folder('change', uid, text(data.src_pdir_key), 1121);
    const below = dirs.map(key => store.rights.find('change', uid, key));
    const entries = below.reduce((sum, node) => sum + (node ? node.file_count + node.dir_count : 0), 0);
    if (entries > longCopy) {
      // Nobody reads single results of such a copy, so it succeeds or fails as one.
      store.whole(() => {
        for (const key of [...dirs, ...files]) store.drive.copy(uid, key, target.key);
      });
      return { is_async_copy: true };
    }
    const copy = (key: string) =>
      attempt(key, cloud, () => {
        const made = store.drive.copy(uid, key, target.key);
        return { key: made.key, time: made.modified, pdir_key: target.key, ppdir_key: target.parent };
      });
    return {
      dir_list: dirs.map(key => {
        const { key: dir_key, time: _, ...result } = copy(key);
        return { src_dir_key: key, dir_key, ...result };
      }),
      file_list: files.map(key => {
        const { key: file_id, time: file_mtime, ...result } = copy(key);
        return { src_file_id: key, file_id, file_mtime, ...result };
      }),
      is_async_copy: false,
    };
  },

  DiskDirFileBatchDeleteEx({ uid }, data, cloud) {
    const { dirs, files } = batch(data, cloud);
    cloud.store.drive.remove(uid, [...dirs, ...files]);
    return {};
  },

  DiskRecycleList({ uid }, data, cloud) {
    const { drive, bin } = cloud.store;
    const start = natural(data.start);
    const count = whole(data.count, { from: 1, to: 500, or: 50 });
    const entries = drive.recycled(uid, start, count);
    const total = bin.count(uid);
    return {
      file_list: entries
        .filter(entry => !entry.is_dir)
        .map(entry => {
          const thumb = data.get_abstract_url && thumbAddress(uid, entry, cloud);
          return {
            file_id: entry.key,
            recycle_file_id: entry.recycle_key,
            pdir_key: entry.parent,
            filename: entry.name,
            file_size: entry.size,
            file_dtime: entry.deleted,
            file_ttl: entry.expires,
            ...(thumb && { abstract_url: thumb }),
          };
        }),
      dir_list: entries
        .filter(entry => entry.is_dir)
        .map(entry => ({
          dir_key: entry.key,
          recycle_dir_key: entry.recycle_key,
          pdir_key: entry.parent,
          dir_name: entry.name,
          dir_dtime: entry.deleted,
          dir_ttl: entry.expires,
        })),
      total_file_count: total.files,
      total_dir_count: total.dirs,
      finish_flag: start + entries.length >= total.files + total.dirs,
    };
  },

  DiskRecycleDirFileBatchRestore({ uid, main }, data, cloud) {
    const { dirs, files } = batch(data, cloud);
    const target = text(data.dst_pdir_key ?? main);
    const restore = (key: string) =>
      attempt(key, cloud, () => ({ name: cloud.store.drive.restore(uid, key, target) }));
    return {
      dir_list: dirs.map(key => {
        const { name, ...result } = restore(key);
        return { recycle_dir_key: key, restore_dir_name: name, ...result };
      }),
      file_list: files.map(key => {
        const { name, ...result } = restore(key);
        return { recycle_file_id: key, restore_filename: name, ...result };
      }),
    };
  },

  DiskRecycleDirFileClear({ uid }, data, cloud) {
    const { dirs, files } = batch(data, cloud);
    cloud.store.drive.clear(uid, [...dirs, ...files]);
    return {};
  },

  DiskRecycleClear({ uid }, { base_time }, { store }) {
    const until = whole(base_time, { from: 0, to: Infinity, or: Infinity });
    const seen = store.bin.list(uid, 0, -1).filter(entry => entry.deleted <= until);
    store.drive.clear(
      uid,
      seen.map(entry => entry.key),
    );
    return {};
  },

  DiskFileUpload(account, data, cloud, source) {
    return answerUpload(account, uploadedFile(data), cloud, source);
  },

  DiskFileDocDownloadAbs: ({ uid }, { file_id }, cloud) => documentPreview(uid, text(file_id), cloud),

  DiskValdrenDocsOpen: (account, { file_id }, cloud, _source, session) => ({
    http_open_url: openAddress(account, text(file_id), session, cloud),
  }),

  DiskFileBatchDownload({ uid }, data, cloud, source) {
    const { files } = batch(data, cloud);
    const link = (key: string) =>
      attempt(key, cloud, () => ({
        ...downloadLink(uid, key, cloud, { source }),
        pdir_key: cloud.store.nodes.get(key)!.parent,
      }));
    // To write them down one by one would take several times as long.
    return { file_list: cloud.store.whole(() => files.map(key => ({ file_id: key, ...link(key) }))) };
  },

  ShareDirFileBatchDownload({ uid }, { file_list }, cloud) {
    return {
      file_list: list(file_list).map(({ file_id }) => ({
        file_id,
        ...attempt(text(file_id), cloud, () => {
          const { org_speed: speed_limit, ...link } = downloadLink(uid, file_id, cloud);
          return { ...link, speed_limit };
        }),
      })),
    };
  },

  DiskFileStarSet({ uid }, { file, add_star }, cloud, source) {
    const { files } = batch({ file_list: file }, cloud);
    const { rights, library, activity } = cloud.store;
    const time = add_star ? library.nextStarTime(uid) : null;
    return {
      file: files.map(key => {
        const { retcode } = attempt(key, cloud, () => {
          const node = rights.find('change', uid, key);
          if (!node) throw new Refusal(1020);
          cloud.store.whole(() => {
            library.setStar(key, time);
            if (add_star) activity.record(uid, 'favorite', source, node);
          });
          return {};
        });
        return { file_id: key, ret: retcode };
      }),
    };
  },
};

/** What a client wants to upload. */
export const uploadedFile = (data: FileUploadRequest): UploadedFile => ({
  parent: text(data.pdir_key),
  name: text(data.filename),
  sha: sha(data.file_sha),
  size: natural(data.file_size),
  replaces: data.file_exist_option === 1 ? 1 : 0,
  base: data.base_file_id === undefined ? null : text(data.base_file_id),
  base_version: natural(data.base_file_version),
  base_time: data.base_time === undefined ? null : natural(data.base_time),
  upload: data.upload_id === undefined ? null : text(data.upload_id),
  turn: natural(data.upload_turn),
});

function rename(
  uid: number,
  { key, isDir, name }: { key: string; isDir: boolean; name: string },
  { store }: Cloud,
  source: string,
): DriveNode {
  return store.whole(() => {
    if (Boolean(store.rights.find('change', uid, key)?.is_dir) !== isDir) throw new Refusal(1020);
    const node = store.drive.rename(uid, key, name);
    store.activity.record(uid, 'rename', source, node);
    return node;
  });
}
