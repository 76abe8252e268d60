import { maskFileName } from '../../common/maskFileName';
import type {
  harbelOdOfflineDownloadClient,
  OfflineTaskEntry,
  TorrentAnswer,
} from '../../common/wire/harbelOdOfflineDownloadClient';
import type { Cloud } from '../Cloud';
import { list, text } from '../fields';
import { isCount } from '../isCount';
import { sizeOf } from '../offline/fetchTorrent';
import { nameOfLink } from '../offline/names';
import { ownFolder } from '../offline/placeFiles';
import { isMagnet, readMagnet, readTorrent } from '../offline/readTorrent';
import { Refusal } from '../refusal';
import type { Account } from '../store/AccountTable';
import type { OfflineTask, Torrent } from '../store/OfflineTable';
import type { Rows } from './row';

export const offlineRows: Rows<typeof harbelOdOfflineDownloadClient> = {
  async OdAddBtTorrentFile({ uid }, { torrent_data }, { store }) {
    const torrent = await readTorrent(Buffer.from(text(torrent_data), 'hex'));
    store.offline.keepTorrent(uid, torrent);
    return torrentAnswer(torrent);
  },

  async OdAddUrlTask({ uid }, { url }, { store, offline }) {
    const links = text(url)
      .split('\n')
      .flatMap(line => line.trim() || []);
    const [first, second] = links;
    if (first === undefined) throw new Refusal(25300);
    if (isMagnet(first) && second === undefined) {
      const torrent = await readMagnet(first);
      store.offline.keepTorrent(uid, torrent);
      return { is_magnet_url: true, ...torrentAnswer(torrent) };
    }
    const tasks = links.map(link => ({
      source: { url: link },
      parent: '',
      name: nameOfLink(link),
      size: -1,
    }));
    return { is_magnet_url: false, task_id: String(offline.add(uid, tasks)[0]) };
  },

  OdAddBtTask({ uid }, { torrent_hex, file_list, is_default_dir, pdir_key }, { store, offline }) {
    const torrent = store.offline.torrent(uid, text(torrent_hex));
    const files = [...new Set(list(file_list).map(file => file.torrent_index))].sort((a, b) => a - b);
    const isThere = (file: number) => isCount(file) && file < (torrent?.files.length ?? 0);
    if (!torrent || !files.length || !files.every(isThere)) throw new Refusal(25300);
    const parent = is_default_dir ? '' : store.rights.folder('change', uid, text(pdir_key)).key;
    const { hash, name } = torrent;
    offline.add(uid, [{ source: { torrent: hash, files }, parent, name, size: sizeOf(torrent, files) }]);
    return {};
  },

  OdGetTaskList: (account, _, cloud) => ({
    task_list: cloud.offline.list(account.uid).map(task => taskEntry(task, account, cloud)),
  }),

  async OdDelTaskItem({ uid }, { task_id }, { offline }) {
    await offline.remove(uid, numbers(task_id));
    return {};
  },

  OdContinueTask({ uid }, { sub_task_list }, { offline }) {
    offline.retry(uid, numbers(sub_task_list));
    return {};
  },
};

const torrentAnswer = ({ hash, hasDir, name, files }: Torrent): TorrentAnswer => ({
  torrent_hex: hash,
  has_dir: hasDir,
  dir_name: name,
  file_list: files.map(({ path, size }, torrent_index) => ({
    torrent_index,
    filename: path.at(-1)!,
    filesize: size,
    file_path: path.join('/'),
  })),
});

function taskEntry(task: OfflineTask, { uid, main }: Account, { store }: Cloud): OfflineTaskEntry {
  const { drive, nodes, rights } = store;
  const folder = rights.find('read', uid, task.parent || (nodes.childNamed(main, ownFolder)?.key ?? ''));
  // The service's own folder is made when the first file comes.
  const [top = task.parent ? '' : ownFolder, ...below] = folder
    ? drive.path(uid, folder.key).map(({ name }) => name)
    : [];
  return {
    task_id: String(task.id),
    task_name: nodes.get(task.file)?.in_safe_box ? maskFileName(task.name) : task.name,
    task_size: task.size,
    current_size: task.received,
    task_status: task.state === 'finished' ? 1 : 0,
    create_time: Math.floor(task.created / 1000),
    retcode: task.code,
    retmsg: task.message,
    task_status_desc: '',
    dir_path: below.join('/') || top,
    pdir_key: folder?.key ?? '',
    file_id: task.file,
  };
}

function numbers(ids: string[] | undefined): number[] {
  if (!Array.isArray(ids)) throw new Refusal(199004);
  return ids.map(id => Number(text(id)));
}
