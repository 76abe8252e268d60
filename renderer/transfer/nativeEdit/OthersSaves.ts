import type { DiskItem } from '../../../common/diskItem';
import { fitFileName } from '../../../common/fileNames';
import type { EditTarget } from '../../../common/nativeOpen';
import { translate } from '../../foundation/i18n/i18n';
import { withReason } from '../../foundation/network/failureText';
import type { PlatformAdapter } from '../../foundation/platform/PlatformAdapter';
import { TransferError, uploadCanceled } from '../model/errors';
import type { InstantUploadRequest, InstantUploadResult } from '../model/records';

/** As many letters as the service takes. */
const longestName = 255;

interface Needs {
  nativeOpen: PlatformAdapter['nativeOpen'];
  /** The cloud file as it is now, if it is still where it was. Fails when that can't be told. */
  findFile(target: EditTarget): Promise<DiskItem | undefined>;
  listFolder(dirKey: string): Promise<DiskItem[]>;
  checkInstantUpload(request: InstantUploadRequest): Promise<InstantUploadResult>;
  /** Saves of `name` go to `copy` from now on: somebody else has saved there, too. */
  onMoved(names: { name: string; copy: string }): void;
}

/**
 * Several people may edit one document, and a save replaces nothing that isn't known here. Whoever would do so goes on in a
 * file beside it, as after "save as": no text changes under anybody, and each has one file.
 */
export class OthersSaves {
  /** The names of such files, by what the document holds. One whose answer got lost is asked for again, not listed twice. */
  private readonly copies = new Map<string, string>();

  constructor(private readonly needs: Needs) {}

  /**
   * Whether a save of this copy may go to its cloud file now. Fails when that can't be told, and when it goes to a file of
   * its own, as another upload.
   */
  async makeWay(target: EditTarget, copyId: string | undefined): Promise<boolean> {
    const { nativeOpen, findFile, onMoved } = this.needs;
    const asked = new Set<string>();
    for (;;) {
      const file = await findFile(target);
      if (!file || (copyId && !(await nativeOpen?.canUploadCopy(copyId)))) return false;
      const { sha = '' } = file;
      if (copyId && sha && (await nativeOpen?.canUploadCopy(copyId, sha))) return true;
      if (!sha || asked.has(sha)) throw cannotList();
      asked.add(sha);
      const beside = await this.makeBeside(target, file, sha).catch(error => {
        throw cannotList(error);
      });
      if (!beside) continue;
      // An edit without a record stays with its document. What it replaces lies beside that now.
      if (!copyId) return true;
      await nativeOpen?.goOnBeside(copyId, beside, sha);
      this.copies.clear();
      onMoved({ name: target.fileName, copy: beside.fileName });
      throw uploadCanceled();
    }
  }

  /**
   * The new file holds at first what the document does: the service has that. If it wants to have it sent, the document has
   * changed once more.
   */
  private async makeBeside(
    { fileName: name, pdirKey, ppdirKey }: EditTarget,
    file: DiskItem,
    fileSha: string,
  ): Promise<Pick<EditTarget, 'fileId' | 'fileName'> | undefined> {
    const { listFolder, checkInstantUpload } = this.needs;
    const content = `${file.key} ${fileSha}`;
    const fileName = this.copies.get(content) ?? freeNameOf(name, await listFolder(pdirKey));
    this.copies.set(content, fileName);
    const { instantSuccess, fileId, filename } = await checkInstantUpload({
      pdirKey,
      ppdirKey,
      fileName,
      fileSize: file.size,
      fileSha,
      fileMd5: '',
      fileExistOption: 2,
      extInfo: { batchId: '', batchIndex: 1, batchTotal: 1 },
    });
    return instantSuccess && fileId ? { fileId, fileName: filename ?? fileName } : undefined;
  }
}

/** "a(1).txt" for "a.txt", or the next number. */
function freeNameOf(name: string, items: readonly { name: string }[]): string {
  const taken = new Set(items.map(item => item.name));
  for (let number = 1; ; number++) {
    const free = fitFileName(name, longestName, `(${number})`);
    if (!taken.has(free)) return free;
  }
}

function cannotList(cause?: unknown): TransferError {
  const what = translate('文件在别处也有修改，暂时无法另存');
  const message = cause === undefined ? what : withReason(what, cause);
  return new TransferError({ code: 'transfer/native_edit_copy_failed', message, cause });
}
