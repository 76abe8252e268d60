import type { harbelShareDir, ShareDirGroupEntry, ShareDirUser } from '../../common/wire/harbelShareDir';
import { faceOf } from '../accounts/userInfo';
import type { Cloud } from '../Cloud';
import { list, natural, text, whole } from '../fields';
import { Refusal } from '../refusal';
import type { ShareGroup } from '../store/GroupTable';
import type { DriveNode } from '../store/NodeTable';
import { dirEntry, fileEntry } from './entries';
import type { Rows } from './row';

export const shareDirRows: Rows<typeof harbelShareDir> = {
  ShareDirDirList({ uid }, _, cloud) {
    const users = usersOf(cloud);
    return { dir_list: cloud.store.groups.of(uid).map(group => groupEntry(group, users, cloud)) };
  },

  ShareDirAllList({ uid }, { disk_dir_batch_list_msg_req: asked }, cloud) {
    const { nodes, rights } = cloud.store;
    const folders = list(asked?.dir_list);
    if (folders.length > cloud.control.limits.batch) throw new Refusal(1086);
    const dir_list = folders.map(({ dir_key, start, count, get_abstract_url }) => {
      const folder = rights.folder('tidy', uid, text(dir_key));
      const from = natural(start);
      const page = nodes.childrenFrom(folder.key, from, whole(count, { from: 1, to: 500, or: 100 }));
      return {
        dir_key: folder.key,
        dir_list: page
          .filter(node => node.is_dir)
          .map(node => ({
            ...dirEntry(node, folder.parent),
            dir_ctime: node.created,
            ext_info: { owner_nickname: adderOf(node, cloud) },
          })),
        file_list: page
          .filter(node => !node.is_dir)
          .map(node => {
            const { ext_info, ...entry } = fileEntry(node, folder.parent, cloud, {
              thumbsFor: get_abstract_url ? uid : undefined,
            });
            return { ...entry, ext_info: { ...ext_info, upload_nickname: adderOf(node, cloud) } };
          }),
      };
    });
    return { disk_dir_batch_list_msg_rsp: { dir_list } };
  },

  ShareDirDirCreate({ uid }, { dir_name }, { store }) {
    store.shareGroups.create(uid, text(dir_name));
    return {};
  },

  ShareDirDirDelete({ uid }, { dir_key }, { store }) {
    store.shareGroups.leave(uid, text(dir_key));
    return {};
  },

  ShareDirFileModify({ uid }, { file_id, dst_filename }, { store }) {
    store.shareGroups.rename(uid, text(file_id), text(dst_filename));
    return {};
  },

  ShareDirDirFileBatchDelete({ uid }, { file_list }, cloud) {
    cloud.store.shareGroups.remove(uid, keysOf(file_list, cloud));
    return {};
  },

  ShareDirDirFileCopyFromHarbel({ uid }, { file_list, dir_list, dst_pdir_key }, cloud) {
    const dirs = list(dir_list).map(({ dir_key }) => ({ file_id: dir_key }));
    const keys = keysOf([...list(file_list), ...dirs], cloud);
    cloud.store.shareGroups.copyIn(uid, keys, text(dst_pdir_key));
    return {};
  },

  ShareDirDirFileCopyToHarbel({ uid }, { file_list, dst_pdir_key }, cloud) {
    cloud.store.shareGroups.copyOut(uid, keysOf(file_list, cloud), text(dst_pdir_key));
    return {};
  },
};

/**
 * However many: clients send what is selected in one request. But each only once, or a short request could copy a
 * folder for hours.
 */
function keysOf(entries: { file_id: string }[], { control }: Cloud): string[] {
  const keys = [...new Set(list(entries).map(({ file_id }) => text(file_id)))];
  for (const key of keys) control.refusedEntries.check(key);
  return keys;
}

function groupEntry(
  { key, uid, name, created, touched_by }: ShareGroup,
  userEntry: (uid: number) => ShareDirUser,
  { store }: Cloud,
): ShareDirGroupEntry {
  const owner = userEntry(uid);
  return {
    dir_item: {
      dir_key: key,
      pdir_key: '',
      dir_name: name,
      dir_ctime: created,
      dir_mtime: created,
      owner_nick_name: owner.nick_name,
      ext_info: { owner_uin: uid },
    },
    create_user: owner,
    recent_op_info: { op_nick_name: userEntry(touched_by).nick_name },
    user_list: store.groups.members(key).map(userEntry),
  };
}

/** Each is read once, in however many groups they are. */
function usersOf(cloud: Cloud): (uid: number) => ShareDirUser {
  const users = new Map<number, ShareDirUser>();
  return uid => {
    const known = users.get(uid);
    if (known) return known;
    const { nick_name, https_head_img_url } = faceOf(cloud.store.accounts.get(uid)!, cloud);
    const user = { uin: String(uid), nick_name, https_logo: https_head_img_url };
    users.set(uid, user);
    return user;
  };
}

const adderOf = ({ uid, added_by }: DriveNode, { store }: Cloud) =>
  store.accounts.get(added_by ?? uid)!.info.nick_name;
