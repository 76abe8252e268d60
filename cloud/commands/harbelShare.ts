import type { harbelShare, ShareAddRequest, ShareListEntry } from '../../common/wire/harbelShare';
import type { Cloud } from '../Cloud';
import { downloadLink } from '../contents/downloads';
import { notePictureAddress } from '../contents/notePictures';
import { thumbAddress } from '../contents/thumbs';
import { list, natural, text, whole } from '../fields';
import { Refusal } from '../refusal';
import type { DriveNode } from '../store/NodeTable';
import type { Note } from '../store/NoteTable';
import type { ListedShare, Share } from '../store/ShareTable';
import { shareAddress } from '../web/shareAddress';
import { attempt } from './attempt';
import { batch } from './batch';
import type { Rows } from './row';
import { shareEntries } from './shareEntries';

const lastSecond = 1e11;

export const shareRows: Rows<typeof harbelShare> = {
  HarbelShareAddV2({ uid }, data, cloud, source) {
    const { store } = cloud;
    const { expired_time, pass_word = '' } = data.harbel_share_auth_info ?? {};
    const is_invitation = data.share_type === 1 ? 1 : 0;
    const { nodes, notes } = is_invitation
      ? { nodes: [invitedGroup(uid, data, cloud)], notes: [] }
      : whatIsShared(uid, data, cloud);
    const share = store.whole(() => {
      for (const node of nodes) store.activity.record(uid, 'share', source, node);
      for (const { id } of notes) store.activity.recordNote(uid, 'share', source, id);
      const name = text(data.share_name) || nodes[0]?.name || notes[0]!.title;
      const expires = whole(expired_time, { from: 0, to: lastSecond, or: 0 }) * 1000;
      const pwd = pass_word && code(pass_word);
      return store.shares.add(
        { uid, name, pwd, expires, is_invitation },
        nodes.map(({ key }) => key),
        notes.map(({ id }) => id),
      );
    });
    const address = shareAddress(share, cloud);
    return {
      share_key: share.key,
      share_name: share.name,
      short_url: address,
      raw_url: address,
      share_pwd: share.pwd,
      thumb_url: (nodes[0] ? thumbAddress(uid, nodes[0], cloud) : notePictureAddress(notes[0]!, cloud)) ?? '',
      icon: '',
    };
  },

  HarbelShareList({ uid }, data, cloud) {
    const { shares } = cloud.store;
    const offset = natural(data.offset);
    const size = whole(data.size, { from: 1, to: 100, or: 20 });
    const total = shares.count(uid);
    const item_list = shares.list(uid, offset, size).map(share => listEntry(share, cloud));
    return { item_list, total, done: offset + item_list.length >= total ? 1 : 0 };
  },

  HarbelShareDelete({ uid }, { share_key_list: keys }, cloud) {
    if (!Array.isArray(keys)) throw new Refusal(199004);
    return {
      ret_item_list: keys.map(key => {
        const { retcode } = attempt(key, cloud, () => {
          if (!cloud.store.shares.end(uid, text(key))) throw new Refusal(1020);
          return {};
        });
        return { share_key: key, ret: retcode };
      }),
    };
  },

  HarbelSharePwdCreate: ({ uid }, { share_key, share_pwd }, cloud) =>
    setCode(uid, share_key, code(share_pwd), cloud),
  HarbelSharePwdModify: ({ uid }, { share_key, share_new_pwd }, cloud) =>
    setCode(uid, share_key, code(share_new_pwd), cloud),
  HarbelSharePwdDelete: ({ uid }, { share_key }, cloud) => setCode(uid, share_key, '', cloud),

  HarbelShareDirList({ uid }, data, cloud) {
    const { shares, nodes } = cloud.store;
    const share = find(data.share_key, cloud);
    const key = text(data.dir_key);
    if (!shares.isOpen(uid, share) || !shares.holds(share, key)) throw new Refusal(1020);
    const start = natural(data.start);
    const count = whole(data.count, { from: 1, to: 500, or: 500 });
    const page = nodes.childrenFrom(key, start, count + 1);
    return { ...shareEntries(page.slice(0, count)), finish_flag: page.length <= count };
  },

  HarbelShareBatchDownload({ uid }, data, cloud) {
    const { shares } = cloud.store;
    const share = find(data.share_key, cloud);
    const pwd = text(data.pwd);
    // Whoever has opened the share isn't kept out by others who guess.
    if (pwd !== share.pwd || !shares.isOpen(uid, share)) {
      const result = cloud.codes.check(share, pwd);
      if (result !== 'right') throw new Refusal(result === 'wrong' ? 1902 : 190054);
      shares.open(uid, share);
    }
    const { files } = batch(data, cloud);
    const file_list = files.map(key => ({
      file_id: key,
      ...attempt(key, cloud, () => {
        if (!shares.holds(share, key)) throw new Refusal(1020);
        const { org_speed: speed_limit, ...link } = downloadLink(uid, key, cloud);
        return { ...link, speed_limit };
      }),
    }));
    if (file_list.some(({ retcode }) => !retcode)) shares.countDownload(share);
    return { file_list };
  },
};

function invitedGroup(uid: number, { file_list, dir_list }: ShareAddRequest, { store }: Cloud): DriveNode {
  const [group, ...others] = list(dir_list);
  if (!group || others.length + list(file_list).length) throw new Refusal(1020);
  return store.shareGroups.folder(uid, text(group.dir_key));
}

/** All of them, or none is shared. */
function whatIsShared(
  uid: number,
  { file_list, dir_list, note_list = [] }: ShareAddRequest,
  { store }: Cloud,
): { nodes: DriveNode[]; notes: Note[] } {
  const files = list(file_list).map(({ file_id }) => store.drive.item(uid, text(file_id)));
  const dirs = list(dir_list).map(({ dir_key }) => store.drive.item(uid, text(dir_key)));
  if (!Array.isArray(note_list)) throw new Refusal(199004);
  const notes = note_list.map(id => store.notes.get(uid, text(id)));
  if (files.length + dirs.length + notes.length === 0) throw new Refusal(1020);
  return { nodes: [...files, ...dirs], notes };
}

function listEntry(share: ListedShare, cloud: Cloud): ShareListEntry {
  const { key, files, dirs, notes, expires } = share;
  const isLeft = share.is_invitation ? cloud.store.shareGroups.invitedTo(share) : files + dirs + notes > 0;
  const address = shareAddress(share, cloud);
  const left = Math.max(0, Math.ceil((expires - cloud.store.clock.now()) / 1000));
  return {
    share_key: key,
    share_name: isLeft ? share.name : '',
    short_url: address,
    raw_url: address,
    view_cnt: share.views,
    down_cnt: share.downloads,
    create_time: Math.floor(share.created / 1000),
    type: share.is_invitation,
    file_count: files,
    dir_count: dirs,
    share_pwd: share.pwd,
    remain_time: expires ? left : -1,
    ...(expires && { harbel_share_auth_info: { expired_time: expires / 1000 } }),
  };
}

function code(value: string | undefined): string {
  if (!/^[0-9A-Za-z]{4,8}$/.test(text(value))) throw new Refusal(1902);
  return text(value);
}

function setCode(uid: number, key: string, pwd: string, { store }: Cloud) {
  if (!store.shares.setPwd(uid, text(key), pwd)) throw new Refusal(1020);
  return {};
}

function find(key: string, { store }: Cloud): Share {
  const share = store.shares.get(text(key));
  if (!share) throw new Refusal(1020);
  return share;
}
