import { channels } from '../../../bridge/channels';
import type { TransferTaskSnapshot } from '../../../common/transferTask';
import { translate } from '../../foundation/i18n/i18n';
import type { PlatformAdapter } from '../../foundation/platform/PlatformAdapter';
import { followHostTask } from '../followHostTask';
import { TransferError } from '../model/errors';
import type { TransferCore } from '../service/TransferCore';

/** What the server takes at a time, and what hashes are made of. */
export const uploadBlockSize = 4 * 1024 * 1024;

/** Has the host read a file through once. Its row shows nothing of that. */
export function runSha(
  { core, platform }: { core: TransferCore; platform: PlatformAdapter },
  taskId: string,
  filePath: string,
  fileSize = 0,
): Promise<TransferTaskSnapshot> {
  return new Promise((resolve, reject) => {
    const take = (frame: TransferTaskSnapshot) => {
      if (frame.status === 'completed' || frame.status === 'failed') task.end(() => resolve(frame));
    };
    const task = followHostTask(core, taskId, take, () =>
      reject(new TransferError({ code: 'transfer/canceled', message: translate('SHA 计算已取消') })),
    );
    platform.ipc
      .invoke(channels.upload.shaStart, { taskId, filePath, fileSize, blockSize: uploadBlockSize })
      .then(
        ({ snapshot }) => take(snapshot),
        error => task.end(() => reject(error)),
      );
  });
}
