import type { EditTarget } from '../../common/nativeOpen';
import { Slots } from '../drive/services/batches';
import { diskServiceToken } from '../drive/services/DiskService';
import type { ServiceContainer } from '../foundation/container/ServiceContainer';
import { RequestProtocolError } from '../foundation/errors';
import { translate } from '../foundation/i18n/i18n';
import type { PlatformAdapter } from '../foundation/platform/PlatformAdapter';
import type { AppStore } from '../foundation/store/appState';
import { KitMessage } from '../kit';
import type { DriveItem } from '../safebox/api/SafeBoxApi';
import { transferServiceToken } from '../transfer/service/TransferService';
import type { NativeEditing } from './NativeEditing';

interface Needs {
  container: ServiceContainer;
  platform: PlatformAdapter;
  store: AppStore;
  editing: NativeEditing;
}

type Replaced = Pick<EditTarget, 'fileName' | 'pdirKey'> & Partial<EditTarget>;

const lookAgainMs = 300;
const questionsAtOnce = 6;

/**
 * Before files and folders move into the safe box: what is on its way to replace one of them, or a file somewhere in them,
 * has to be there first. It would be listed anew where they lay, open to everybody. Answers their keys, and those of the
 * folders in them of which this machine has copies or has listed uploads.
 */
export async function settleMove(
  items: readonly DriveItem[],
  { container, platform, store, editing }: Needs,
): Promise<string[]> {
  const disk = container.resolve(diskServiceToken);
  const transfers = container.resolve(transferServiceToken);
  const folders = new Set(items.filter(({ isDir }) => isDir).map(({ key }) => key));
  const answers = new Map<string, Promise<boolean>>();
  const questions = new Slots(questionsAtOnce);

  const look = async (folder: string) => {
    try {
      const path = await questions.run(() => disk.getBreadcrumb(folder));
      return path.some(({ key }) => folders.has(key));
    } catch (error) {
      // It is gone, or no longer shared.
      if (error instanceof RequestProtocolError) return false;
      throw error;
    }
  };
  const moves = async (folder: string) => {
    if (!folders.size) return false;
    const answer = answers.get(folder) ?? look(folder);
    answers.set(folder, answer);
    return answer;
  };
  const isReplaced = ({ fileId, fileName, pdirKey }: Replaced) =>
    items.some(({ key, name, parentKey }) => key === fileId || (name === fileName && parentKey === pdirKey));
  const isAwaited = async () => {
    const replaced: Replaced[] = [...editing.sending, ...transfers.replacing];
    return (
      replaced.some(isReplaced) ||
      (await Promise.all(replaced.map(({ pdirKey }) => moves(pdirKey)))).includes(true)
    );
  };

  await editing.settle();
  if (await isAwaited()) {
    KitMessage.info(translate('正在上传的修改完成后，将移入保险箱'));
    do await new Promise(resolve => setTimeout(resolve, lookAgainMs));
    while (await isAwaited());
  }
  const known = new Set(folders.size ? await platform.nativeOpen?.listCopyFolders() : []);
  for (const { targetDirKey } of store.getState().transfer.uploads) if (targetDirKey) known.add(targetDirKey);
  const moved = await Promise.all([...known].map(async folder => ((await moves(folder)) ? [folder] : [])));
  return [...items.map(({ key }) => key), ...moved.flat()];
}
