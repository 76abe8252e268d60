import { isTerminalTransferStatus, type TransferTaskSnapshot } from '../../../common/transferTask';
import type { DiskService } from '../../drive/services/DiskService';
import { translate } from '../../foundation/i18n/i18n';
import { createLogger } from '../../foundation/log';
import { showToast } from '../../kit/message/feedbackToast';
import type { TransferService } from '../../transfer/service/TransferService';
import type { AlbumService } from '../library/AlbumService';

const log = createLogger('album-upload');

/** In milliseconds. */
const pollInterval = 2000;
const longestUpload = 15 * 60 * 1000;

/** New photos are in no album. */
const ungrouped = 0;

const wait = (time: number) => new Promise(resolve => setTimeout(resolve, time));

export interface UploadedPhotosNeeds {
  transfers: Pick<TransferService, 'getUploadSnapshotsByIds'>;
  disk: Pick<DiskService, 'findFiles'>;
  album: Pick<AlbumService, 'movePhotosToGroup'>;
}

interface UploadIntoGroup {
  tasks: readonly TransferTaskSnapshot[];
  pdirKey: string;
  /** Other files had these names before, and the service has found new ones for the photos. */
  takenNames: ReadonlySet<string>;
  groupId: number;
}

/** Waits until the photos are in the drive, puts them into the album, and says how many there are. */
export async function moveUploadedPhotosIntoGroup(
  needs: UploadedPhotosNeeds,
  { tasks, pdirKey, takenNames, groupId }: UploadIntoGroup,
): Promise<void> {
  const { disk, album } = needs;
  const uploaded = await namesOfUploaded(needs.transfers, tasks);
  log.info(`上传任务终态：完成 ${uploaded.length}/${tasks.length}`);
  if (!uploaded.length) return;
  try {
    const names = new Set(uploaded.filter(name => !takenNames.has(name)));
    const found = names.size ? await disk.findFiles(pdirKey, names) : [];
    const n = found.length;
    const missing = uploaded.length - n;
    log.info(`目标目录按名匹配到 ${n} 张（未匹配 ${missing}）`);
    if (n) {
      const photos = found.map(({ key }) => ({ fileId: key, pdirKey }));
      await album.movePhotosToGroup(ungrouped, groupId, photos);
    }
    log.info(`已加入分组 ${groupId}：${n} 张`);
    showToast(
      missing
        ? translate('已把 {{n}} 张照片加入当前相册，{{missing}} 张因同名冲突未加入', { n, missing })
        : translate('已把 {{n}} 张照片加入当前相册', { n }),
    );
  } catch (error) {
    log.warn('加入分组收尾失败：', error);
  }
}

async function namesOfUploaded(
  transfers: UploadedPhotosNeeds['transfers'],
  tasks: readonly TransferTaskSnapshot[],
): Promise<string[]> {
  const uploaded = new Map<string, string>();
  const end = Date.now() + longestUpload;
  let running = tasks.map(({ id }) => id);
  while (running.length && Date.now() < end) {
    await wait(pollInterval);
    const snapshots = transfers.getUploadSnapshotsByIds(running);
    // One that is finished may leave the list before the others are.
    for (const { id, name, status } of snapshots) if (status === 'completed') uploaded.set(id, name);
    running = snapshots
      .filter(({ status }) => status === 'done' || !isTerminalTransferStatus(status))
      .map(({ id }) => id);
  }
  return [...uploaded.values()];
}
