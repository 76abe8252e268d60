import type { NotificationCard } from '../../common/notification';
import { extOfName } from '../foundation/helpers/fileTypes';

interface CardIcon {
  picture?: string;
  fileKind?: { type?: 'multi-doc'; ext?: string };
}

/** Without any of both the product itself speaks. */
export function iconOf({
  icon,
  count = 1,
  fileName,
}: Pick<NotificationCard, 'icon' | 'count' | 'fileName'>): CardIcon {
  if (icon) return { picture: icon };
  if (count > 1) return { fileKind: { type: 'multi-doc' } };
  return fileName ? { fileKind: { ext: extOfName(fileName) } } : {};
}
