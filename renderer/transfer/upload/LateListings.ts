import type { DiskItem } from '../../../common/diskItem';
import { fitFileName } from '../../../common/fileNames';
import type { TransferTaskSnapshot } from '../../../common/transferTask';
import { createLogger } from '../../foundation/log';
import type { RowFollower, TransferCore } from '../service/TransferCore';
import type { TransferServiceDeps } from '../serviceDeps';
import type { InstantChecks } from './InstantChecks';
import type { LatestChoices } from './LatestChoices';
import type { UploadContexts } from './UploadContexts';
import type { UploadRequeue } from './UploadRequeue';
import { isForSafeBox, uploadFileNameOf } from './uploadNames';

interface Needs extends Pick<TransferServiceDeps, 'findFiles' | 'removeFile'> {
  core: TransferCore;
  contexts: UploadContexts;
  choices: LatestChoices;
  instant: InstantChecks;
  requeue: UploadRequeue;
}

const log = createLogger('TransferService');

/** In seconds, before each look: the service may do minutes later what it was asked. */
const pauses = [2, 8, 20, 40, 50];
const longestDelayMs = 150_000;

/**
 * The service may carry out a question that it never answered when an upload has long brought a newer text. Where the older
 * one takes the place of that, the newer is sent again. Where it is listed beside that, it goes to the recycle bin.
 * Whatever may have come otherwise stays.
 */
export class LateListings implements RowFollower {
  /** By place, what has come there last. */
  private readonly latest = new Map<string, TransferTaskSnapshot>();

  constructor(private readonly needs: Needs) {
    needs.core.follow(this);
  }

  completed(upload: TransferTaskSnapshot): void {
    const { core, contexts, instant } = this.needs;
    const { input, filePath = '' } = contexts.get(upload.id) ?? {};
    if (!instant.unheard.size || !input || input.nativeEditFileId || isForSafeBox(input)) return;
    const name = uploadFileNameOf(input, filePath, core.usesWindowsPaths());
    const place = `${upload.targetDirKey}/${name}`;
    if (!instant.unheard.has(place)) return;
    this.latest.set(place, upload);
    void this.putRight(upload, name, place);
  }

  private async putRight(upload: TransferTaskSnapshot, name: string, place: string): Promise<void> {
    const { core, contexts, choices, instant, requeue, findFiles, removeFile } = this.needs;
    const { id, targetDirKey: dirKey = '', targetFileId } = upload;
    const { fileSha } = contexts.get(id)!;
    const asked = instant.unheard.get(place)!;
    const isLate = ({ sha = '', modifyTime }: DiskItem) => {
      const delay = modifyTime - (asked.get(sha) ?? Infinity);
      return sha !== fileSha && delay >= 0 && delay < longestDelayMs;
    };
    // Without its row nobody can tell what other uploads have brought.
    const isLatest = () => this.latest.get(place) === upload && contexts.has(id);
    for (const pause of pauses) {
      await new Promise(resolve => setTimeout(resolve, pause * 1000));
      if (!isLatest()) return;
      try {
        const files = (await findFiles?.(dirKey, new Set([name, ...namesBeside(name)]))) ?? [];
        for (const file of files.filter(isLate)) {
          if (!isLatest()) return;
          if (file.key === targetFileId) await requeue.requeue([core.rowOf(id, 'upload')!], 'retry');
          else if (file.name !== name && !choices.isOfAnother(id, dirKey, file.key)) await removeFile?.(file);
        }
      } catch (error) {
        log.warn('[TransferService] what was listed late stays for now:', error);
      }
    }
    if (!isLatest()) return;
    this.latest.delete(place);
    instant.unheard.delete(place);
  }
}

/** What the service calls a file whose name is taken: "a(1).txt" for "a.txt", and so on. */
const namesBeside = (name: string): string[] =>
  Array.from({ length: 20 }, (_, at) => fitFileName(name, Infinity, `(${at + 1})`));
