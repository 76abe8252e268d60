import type { Cloud } from './Cloud';
import { Refusal } from './refusal';
import type { Share } from './store/ShareTable';

const hour = 60 * 60 * 1000;

interface Pass {
  share: string;
  edition: number;
  until: number;
}

/**
 * Takes a share into the client, for whoever may see it now. It tells the share's code there, so it is made only for
 * people who know that. The share's own key opens nothing.
 */
export const makeSharePass = ({ key: share, edition }: Share, { links, store }: Cloud): string =>
  links.make('share', { share, edition, until: store.clock.now() + hour } satisfies Pass);

export function shareBehind(text: string, { links, store }: Cloud): Share {
  const pass = links.read<Pass>('share', text);
  const share = pass && pass.until > store.clock.now() ? store.shares.get(pass.share) : undefined;
  if (!share || share.edition !== pass?.edition) throw new Refusal(1020);
  return share;
}
