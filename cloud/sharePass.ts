import type { Cloud } from './Cloud';
import { Refusal } from './refusal';
import type { Share } from './store/ShareTable';

const hour = 60 * 60 * 1000;

interface Pass {
  share: string;
  until: number;
}

/** Stands for a share in links that people hand around. The share's own key stays between client and cloud. */
export const makeSharePass = ({ key: share }: Share, { links }: Cloud): string =>
  links.make('share', { share, until: Date.now() + hour } satisfies Pass);

export function shareBehind(pass: string, { links, store }: Cloud): Share {
  const { share = '', until = 0 } = links.read<Pass>('share', pass) ?? {};
  const found = until > Date.now() ? store.shares.get(share) : undefined;
  if (!found) throw new Refusal(1020);
  return found;
}
