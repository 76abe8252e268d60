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
import type { UploadWay } from '../transfer/upload/uploadsUnderWay';
import type { NativeEditing } from './NativeEditing';

interface Needs {
  container: ServiceContainer;
  platform: PlatformAdapter;
  store: AppStore;
  editing: NativeEditing;
}

const lookAgainMs = 300;
const questionsAtOnce = 6;

/**
 * Called before items move into the safe box. Waits for each upload that replaces one of the items, or goes into one of
 * the folders among them: an upload that ended after the move would put its file back outside of the box.
 *
 * Answers the keys of all that moves and of which this machine knows something: the items themselves, and folders deep in
 * them from which a document was opened or to which a listed upload went.
 */
export async function settleMove(
  items: readonly DriveItem[],
  { container, platform, store, editing }: Needs,
): Promise<string[]> {
  const disk = container.resolve(diskServiceToken);
  const transfers = container.resolve(transferServiceToken);
  const folders = new Set(items.filter(({ isDir }) => isDir).map(({ key }) => key));
  const questions = new Slots(questionsAtOnce);
  const answers = new Map<string, Promise<boolean>>();

  const askForWay = async (folder: string) => {
    try {
      const path = await questions.run(() => disk.getBreadcrumb(folder));
      return path.some(({ key }) => folders.has(key));
    } catch (error) {
      // The folder is gone, or no longer shared.
      if (error instanceof RequestProtocolError) return false;
      throw error;
    }
  };
  /** Whether the folder is one of those that move, or lies in one. */
  const isMoving = async (folder: string) => {
    if (!folders.size) return false;
    const answer = answers.get(folder) ?? askForWay(folder);
    answers.set(folder, answer);
    return answer;
  };
  const isItem = ({ fileId }: EditTarget) => items.some(({ key }) => key === fileId);
  const changesItem = ({ folders: way, replaced }: UploadWay) =>
    way.some(key => folders.has(key)) ||
    items.some(({ name, parentKey }) => name === replaced && parentKey === way.at(-1));
  const isAwaited = async () => {
    const { sending } = editing;
    const { underWay } = transfers;
    if (sending.some(isItem) || underWay.some(changesItem)) return true;
    const targets = new Set([
      ...sending.map(({ pdirKey }) => pdirKey),
      ...underWay.map(way => way.folders[0]!),
    ]);
    return (await Promise.all([...targets].map(isMoving))).includes(true);
  };

  const tell = () => KitMessage.info(translate('正在上传的内容完成后，将移入保险箱'));
  const telling = setTimeout(tell, lookAgainMs);
  try {
    await editing.settle();
    while (await isAwaited()) await new Promise(resolve => setTimeout(resolve, lookAgainMs));
  } finally {
    clearTimeout(telling);
  }
  const known = new Set(folders.size ? await platform.nativeOpen.listCopyFolders() : []);
  for (const { targetDirKey } of store.getState().transfer.uploads) if (targetDirKey) known.add(targetDirKey);
  const moved = await Promise.all([...known].map(async folder => ((await isMoving(folder)) ? [folder] : [])));
  return [...items.map(({ key }) => key), ...moved.flat()];
}
