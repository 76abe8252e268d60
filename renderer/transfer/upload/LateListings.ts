import type { DiskItem } from '../../../common/diskItem';
import { fitFileName } from '../../../common/fileNames';
import type { TransferTaskSnapshot } from '../../../common/transferTask';
import { createLogger } from '../../foundation/log';
import type { RowFollower, TransferCore } from '../service/TransferCore';
import type { TransferServiceDeps } from '../serviceDeps';
import type { LatestChoices } from './LatestChoices';
import type { UploadContexts } from './UploadContexts';
import { isForSafeBox, uploadFileNameOf } from './uploadNames';

interface Needs extends Pick<TransferServiceDeps, 'findFiles' | 'removeFile'> {
  core: TransferCore;
  contexts: UploadContexts;
  choices: LatestChoices;
}

const log = createLogger('TransferService');

/** In seconds, before each look: the service may do minutes later what it was asked. */
const pauses = [2, 8, 20, 40, 50];

/**
 * The service may carry out a question that it never answered when the upload has long brought a newer text. It lists the
 * older one beside that, which then goes to the recycle bin. Whatever may have come otherwise stays.
 */
export class LateListings implements RowFollower {
  /** Of each question its place and the hash. */
  private readonly unanswered = new Set<string>();

  constructor(private readonly needs: Needs) {
    needs.core.follow(this);
  }

  noteUnanswered(place: string, fileSha: string): void {
    this.unanswered.add(`${place} ${fileSha}`);
  }

  completed({ id, targetDirKey }: TransferTaskSnapshot): void {
    const { core, contexts } = this.needs;
    const { input, filePath = '', fileSha, asked } = contexts.get(id) ?? {};
    if (!input || !fileSha || !asked || !targetDirKey || isForSafeBox(input)) return;
    const name = uploadFileNameOf(input, filePath, core.usesWindowsPaths());
    for (const sha of asked.shas) {
      if (sha === fileSha || !this.unanswered.delete(`${targetDirKey}/${name} ${sha}`)) continue;
      const isLate = (file: DiskItem) => file.sha === sha && file.modifyTime >= asked.at;
      this.takeBack(id, targetDirKey, namesBeside(name), isLate).catch(error =>
        log.warn('[TransferService] what was listed late stays:', error),
      );
    }
  }

  private async takeBack(
    taskId: string,
    dirKey: string,
    names: ReadonlySet<string>,
    isLate: (file: DiskItem) => boolean,
  ): Promise<void> {
    const { contexts, choices, findFiles, removeFile } = this.needs;
    for (const pause of pauses) {
      await new Promise(resolve => setTimeout(resolve, pause * 1000));
      const files = (await findFiles?.(dirKey, names).catch(() => undefined)) ?? [];
      // Without its row nobody can tell what other uploads have brought.
      if (!contexts.has(taskId)) return;
      const late = files.find(file => isLate(file) && !choices.isOfAnother(taskId, dirKey, file.key));
      if (late) return removeFile?.(late);
    }
  }
}

/** What the service calls a file whose name is taken: "a(1).txt" for "a.txt", and so on. */
const namesBeside = (name: string): ReadonlySet<string> =>
  new Set(Array.from({ length: 20 }, (_, at) => fitFileName(name, Infinity, `(${at + 1})`)));
