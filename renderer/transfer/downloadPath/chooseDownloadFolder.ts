import { channels } from '../../../bridge/channels';
import type { DiskItem } from '../../../common/diskItem';
import { extOfName } from '../../foundation/helpers/fileTypes';
import type { PlatformAdapter } from '../../foundation/platform/PlatformAdapter';
import { requestDownloadSavePath } from './downloadPathPrompt';

/** Where the items go: to the usual folder, or where the user says. Nothing when they shall not be downloaded. */
export async function chooseDownloadFolder(
  items: readonly Pick<DiskItem, 'name' | 'isDir'>[],
  ipc: PlatformAdapter['ipc'],
  { atOnce = false } = {},
): Promise<string | undefined> {
  const settings = await ipc.invoke(channels.settings.getTransfer).catch(() => undefined);
  const defaultPath =
    settings?.downloadPath || (await ipc.invoke(channels.settings.getDownloadPath).catch(() => ''));
  if (defaultPath && (settings?.useDefaultDownloadPath || atOnce)) return defaultPath;

  const { name, isDir } = items[0]!;
  const choice = await requestDownloadSavePath({
    fileName: name,
    fileExt: isDir ? undefined : extOfName(name),
    isDir,
    fileCount: items.length,
    defaultPath,
  });
  return choice?.savePath;
}
