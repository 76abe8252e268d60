import type { TransferScene } from '../../../common/transferAttempts';
import type { DownloadSource } from '../../drive/services/DiskDownloadService';

/** From which place of the client a download was asked for. */
export function classifyDownloadScene(about: {
  origin?: string;
  source?: DownloadSource;
  isDir?: boolean;
  parentTaskId?: string;
}): TransferScene {
  if (about.origin === 'safebox') return 'safebox';
  if (about.source?.type === 'protocol') return 'share_link';
  if (about.source?.type === 'shareDir') return 'share_dir';
  return about.isDir || about.parentTaskId !== undefined ? 'folder' : 'disk';
}
