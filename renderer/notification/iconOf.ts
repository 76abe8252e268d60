import type { NotificationCard } from '../../common/notification';
import { extOfName } from '../foundation/helpers/fileTypes';

interface CardIcon {
  picture?: string;
  fileKind?: { type?: 'multi-doc' | 'folder'; ext?: string };
}

/** The picture of a card: its own, or one for its files, or else that of the client. */
export function iconOf({
  icon,
  count = 1,
  fileName,
  isFolder,
}: Pick<NotificationCard, 'icon' | 'count' | 'fileName' | 'isFolder'>): CardIcon {
  if (icon) return { picture: icon };
  if (isFolder) return { fileKind: { type: 'folder' } };
  if (count > 1) return { fileKind: { type: 'multi-doc' } };
  return fileName ? { fileKind: { ext: extOfName(fileName) } } : {};
}
