import { registerFileHandlers } from './fileHandlers';
import { registerFolderExpandHandlers } from './folderExpandHandlers';
import { registerTorrentHandlers } from './torrentHandlers';

type LocalFilesNeeds = Parameters<typeof registerFileHandlers>[0] &
  Parameters<typeof registerFolderExpandHandlers>[0];

export function serveLocalFiles(needs: LocalFilesNeeds): void {
  registerFileHandlers(needs);
  registerFolderExpandHandlers(needs);
  registerTorrentHandlers(needs);
}
