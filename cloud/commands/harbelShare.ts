import type { harbelShare } from '../../common/wire/harbelShare';
import type { Cloud } from '../Cloud';
import { Refusal } from '../refusal';
import type { Share } from '../store/ShareTable';
import { downloadLink } from '../web/downloads';
import { attempt } from './attempt';
import { batch } from './batch';
import { text, whole } from './fields';
import type { Rows } from './row';
import { shareEntries } from './shareEntries';

export const shareRows: Rows<typeof harbelShare> = {
  HarbelShareDirList(_, data, cloud) {
    const share = find(data.share_key, cloud);
    const folder = cloud.store.rights.folder('read', share.uid, text(data.dir_key));
    if (!shows(share, folder.key, cloud)) throw new Refusal(1020);
    const start = whole(data.start, { from: 0, to: Number.MAX_SAFE_INTEGER, or: 0 });
    const count = whole(data.count, { from: 1, to: 500, or: 500 });
    const nodes = cloud.store.nodes.childrenFrom(folder.key, start, count + 1);
    return { ...shareEntries(nodes.slice(0, count)), finish_flag: nodes.length <= count };
  },

  HarbelShareBatchDownload(_, data, cloud) {
    const share = find(data.share_key, cloud);
    if (text(data.pwd) !== share.pwd) throw new Refusal(1902);
    const { files } = batch(data, cloud);
    return {
      file_list: files.map(key => ({
        file_id: key,
        ...attempt(key, cloud, () => {
          if (!shows(share, key, cloud)) throw new Refusal(1020);
          const { org_speed: speed_limit, ...link } = downloadLink(share.uid, key, cloud);
          return { ...link, speed_limit };
        }),
      })),
    };
  },
};

function find(key: string, { store }: Cloud): Share {
  const share = store.shares.get(text(key));
  if (!share) throw new Refusal(1020);
  return share;
}

const shows = ({ key }: Share, node: string, { store }: Cloud) =>
  store.shares.sharesOf(node).some(share => share.key === key);
