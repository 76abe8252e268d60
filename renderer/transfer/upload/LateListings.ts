import type { DiskItem } from '../../../common/diskItem';
import { fitFileName } from '../../../common/fileNames';
import type { TransferTaskSnapshot } from '../../../common/transferTask';
import { createLogger } from '../../foundation/log';
import type { RowFollower, TransferCore } from '../service/TransferCore';
import type { TransferServiceDeps } from '../serviceDeps';
import type { LatestChoices } from './LatestChoices';
import type { UploadContexts } from './UploadContexts';
import type { UploadRequeue } from './UploadRequeue';
import { isForSafeBox, uploadFileNameOf } from './uploadNames';

interface Needs extends Pick<TransferServiceDeps, 'findFiles' | 'removeFile'> {
  core: TransferCore;
  contexts: UploadContexts;
  choices: LatestChoices;
  requeue: UploadRequeue;
}

const log = createLogger('TransferService');

/** In seconds, before each look: the service may do minutes later what it was asked. */
const pauses = [2, 8, 20, 40, 50];

/**
 * What was edited in a pause may come back as it was: the service may list the older text when the upload has long brought
 * the newer one. Where it has taken the place of that, the newer is sent again. Where it is listed beside that, it goes to
 * the recycle bin. Whatever may have come otherwise stays.
 */
export class LateListings implements RowFollower {
  /** By place, the upload that looks for that: the one that has come last. */
  private readonly looking = new Map<string, string>();

  constructor(private readonly needs: Needs) {
    needs.core.follow(this);
  }

  completed(upload: TransferTaskSnapshot): void {
    const { core, contexts } = this.needs;
    const { input, filePath = '', fileSha, asked } = contexts.get(upload.id) ?? {};
    if (!input || !asked || input.nativeEditFileId || isForSafeBox(input)) return;
    const older = asked.shas.filter(sha => sha !== fileSha);
    if (!older.length && !this.looking.size) return;
    const name = uploadFileNameOf(input, filePath, core.usesWindowsPaths());
    const place = `${upload.targetDirKey}/${name}`;
    this.looking.delete(place);
    if (!older.length) return;
    this.looking.set(place, upload.id);
    const isLate = ({ sha = '', modifyTime }: DiskItem) => older.includes(sha) && modifyTime >= asked.at;
    void this.putRight(upload, name, place, isLate);
  }

  private async putRight(
    { id, targetDirKey: dirKey = '', targetFileId }: TransferTaskSnapshot,
    name: string,
    place: string,
    isLate: (file: DiskItem) => boolean,
  ): Promise<void> {
    const { core, contexts, choices, requeue, findFiles, removeFile } = this.needs;
    const names = new Set([name, ...namesBeside(name)]);
    // Without its row nobody can tell what other uploads have brought.
    const isLatest = () => this.looking.get(place) === id && contexts.has(id);
    for (const pause of pauses) {
      await new Promise(resolve => setTimeout(resolve, pause * 1000));
      if (!isLatest()) return;
      try {
        const files = (await findFiles?.(dirKey, names)) ?? [];
        for (const file of files.filter(isLate)) {
          if (!isLatest()) return;
          if (file.key === targetFileId) await requeue.requeue([core.rowOf(id, 'upload')!], 'retry');
          else if (file.name !== name && !choices.isOfAnother(id, dirKey, file.key)) await removeFile?.(file);
        }
      } catch (error) {
        log.warn('[TransferService] what was listed late stays for now:', error);
      }
    }
    if (isLatest()) this.looking.delete(place);
  }
}

/** What the service calls a file whose name is taken: "a(1).txt" for "a.txt", and so on. */
const namesBeside = (name: string): string[] =>
  Array.from({ length: 20 }, (_, at) => fitFileName(name, Infinity, `(${at + 1})`));
