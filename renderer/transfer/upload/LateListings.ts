import type { DiskItem } from '../../../common/diskItem';
import { fitFileName } from '../../../common/fileNames';
import type { TransferTaskSnapshot } from '../../../common/transferTask';
import { createLogger } from '../../foundation/log';
import type { UploadContext, UploadIntent } from '../model/records';
import type { RowFollower, TransferCore } from '../service/TransferCore';
import type { TransferServiceDeps } from '../serviceDeps';
import type { LatestChoices } from './LatestChoices';
import type { UploadContexts } from './UploadContexts';
import type { UploadRequeue } from './UploadRequeue';
import { isForSafeBox, uploadFileNameOf } from './uploadNames';

interface Needs
  extends Pick<TransferServiceDeps, 'findFiles' | 'removeFile' | 'renameFile' | 'sendEditAgain'> {
  core: TransferCore;
  contexts: UploadContexts;
  choices: LatestChoices;
  requeue: UploadRequeue;
}

const log = createLogger('TransferService');

/** In seconds, before each look: the service may do minutes later what it was asked. */
const pauses = [0, 2, 8, 20, 40, 50];

/**
 * What was edited in a pause may come back as it was: the service may list the older text when the upload has long brought
 * the newer one, or while that is on its way. Where it has taken the place of that, the newer is sent again. Where it is
 * listed beside that, it goes to the recycle bin, and its name to the newer. Whatever may have come otherwise stays, but
 * for the same text that another device puts there within these minutes: nobody can tell the two.
 */
export class LateListings implements RowFollower {
  /** By place, the upload that looks for that: the one that has come last. */
  private readonly looking = new Map<string, string>();

  constructor(private readonly needs: Needs) {
    needs.core.follow(this);
  }

  completed(upload: TransferTaskSnapshot): void {
    const { core, contexts } = this.needs;
    const context = contexts.get(upload.id);
    if (!context || isForSafeBox(context.input)) return;
    const { input, filePath, fileSha, asked } = context;
    const mayComeBack = asked?.shas.some(sha => sha !== fileSha);
    if (!mayComeBack && !this.looking.size) return;
    const name = uploadFileNameOf(input, filePath, core.usesWindowsPaths());
    const place = `${upload.targetDirKey}/${name}`;
    this.looking.delete(place);
    if (!mayComeBack) return;
    this.looking.set(place, upload.id);
    void this.putRight(upload, context, name, place);
  }

  private async putRight(
    { id, targetDirKey: dirKey = '', targetFileId }: TransferTaskSnapshot,
    { input, fileSha, asked: { at, shas } = { at: 0, shas: [] } }: UploadContext,
    name: string,
    place: string,
  ): Promise<void> {
    const { contexts, choices, findFiles, removeFile, renameFile } = this.needs;
    const names = new Set([name, ...namesBeside(name)]);
    const isLate = ({ sha = '', modifyTime }: DiskItem) =>
      sha !== fileSha && shas.includes(sha) && modifyTime >= at;
    // Without its row nobody can tell what other uploads have brought.
    const isLatest = () => this.looking.get(place) === id && contexts.has(id);
    let known: Set<string> | undefined;
    for (const pause of pauses) {
      await new Promise(resolve => setTimeout(resolve, pause * 1000));
      if (!isLatest()) return;
      try {
        const files = (await findFiles?.(dirKey, names)) ?? [];
        const own = files.find(({ key }) => key === targetFileId);
        // Files of the same content may have such names by themselves.
        known ??= new Set(files.flatMap(file => (file.name === name ? [] : [file.key])));
        for (const file of files.filter(isLate)) {
          if (!isLatest()) return;
          if (file === own) await this.sendAgain(id, input);
          else if (own && !known.has(file.key) && !choices.isOfAnother(id, dirKey, file.key)) {
            await removeFile?.(file);
            if (file.name === name) await renameFile?.(own, name);
          }
        }
      } catch (error) {
        log.warn('[TransferService] what was listed late stays for now:', error);
      }
    }
    if (isLatest()) this.looking.delete(place);
  }

  /** Of an edit, only the work copy still has it. */
  private async sendAgain(taskId: string, { nativeEditFileId }: UploadIntent): Promise<void> {
    const { core, requeue, sendEditAgain } = this.needs;
    if (nativeEditFileId) await sendEditAgain?.(nativeEditFileId);
    else await requeue.requeue([core.rowOf(taskId, 'upload')!], 'retry');
  }
}

/** What the service calls a file whose name is taken: "a(1).txt" for "a.txt", and so on. */
const namesBeside = (name: string): string[] =>
  Array.from({ length: 20 }, (_, at) => fitFileName(name, Infinity, `(${at + 1})`));
