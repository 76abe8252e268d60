import type { harbelClipBoard } from '../../common/wire/harbelClipBoard';
import { text } from '../fields';
import { shareBehind } from '../sharePass';
import type { Rows } from './row';
import { shareEntries } from './shareEntries';

export const clipBoardRows: Rows<typeof harbelClipBoard> = {
  ClipBoardView({ uid }, { trans_key }, cloud) {
    const share = shareBehind(text(trans_key), cloud);
    cloud.store.shares.open(uid, share);
    const nodes = cloud.store.shares.nodes(share);
    return {
      is_harbel_share: true,
      ...shareEntries(nodes),
      share_key: share.key,
      file_owner: String(share.uid),
      pwd: share.pwd,
      pdir_key: nodes[0]?.parent ?? '',
    };
  },
};
