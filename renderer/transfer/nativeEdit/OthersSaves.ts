import type { DiskItem } from '../../../common/diskItem';
import { fitFileName } from '../../../common/fileNames';
import { besideTurn, type EditTarget, type EditTurn } from '../../../common/nativeOpen';
import { translate } from '../../foundation/i18n/i18n';
import { createLogger } from '../../foundation/log';
import { withReason } from '../../foundation/network/failureText';
import type { PlatformAdapter } from '../../foundation/platform/PlatformAdapter';
import { TransferError, UploadError, uploadCanceled } from '../model/errors';
import type { EditSaves, InstantUploadRequest, InstantUploadResult, UploadQuestion } from '../model/records';

const log = createLogger('NativeEdit');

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
 * Several people may edit one document, and a save replaces only what it continues. Whoever would take away others' saves
 * goes on in a file beside it, as after "save as": no text changes under anybody, and each has one file.
 */
export class OthersSaves implements Omit<EditSaves, 'settleMoves'> {
  constructor(private readonly needs: Needs) {}

  async nextQuestion(target: EditTarget, copyId: string): Promise<UploadQuestion | undefined> {
    const { nativeOpen, findFile } = this.needs;
    let next = await nativeOpen.nextTurn(copyId);
    if (!next && (await findFile(target))) {
      // The save stayed here, and its user tries it again: the document is back in its place.
      await nativeOpen.resumeSave(copyId);
      next = await nativeOpen.nextTurn(copyId);
    }
    if (!next) return undefined;
    const { turn, besideOf, fileVersion, knownSha1s } = next;
    if (besideOf) return this.goOnBeside({ ...target, fileId: besideOf }, copyId, turn);
    if (fileVersion !== undefined) return { turn, replacing: { key: target.fileId, version: fileVersion } };
    // Older services tell no versions, and older clients have noted none: the content tells whether others have saved.
    const file = await findFile(target);
    if (!file) return undefined;
    const { key, version, sha } = file;
    // Without a hash nobody can tell, and a save that waits for one would never come.
    if (sha && !knownSha1s.includes(sha.toLowerCase())) return this.goOnBeside(target, copyId, turn);
    return version === undefined ? { turn } : { turn, replacing: { key, version } };
  }

  async goOnBeside(target: EditTarget, copyId: string, turn: EditTurn): Promise<undefined> {
    const { nativeOpen, findFile, listFolder, checkInstantUpload, onMoved } = this.needs;
    const { fileName: name, pdirKey, ppdirKey } = target;
    const file = await findFile(target);
    if (!file) return undefined;
    const { sha: fileSha = '', size: fileSize, version } = file;
    try {
      const fileName = freeNameOf(name, await listFolder(pdirKey));
      // The new file holds at first what the document does: the service has that.
      const { instantSuccess, fileId, fileVersion, filename } = await checkInstantUpload({
        pdirKey,
        ppdirKey,
        fileName,
        fileSize,
        fileSha,
        fileMd5: '',
        fileExistOption: 2,
        turn: besideTurn(turn),
        extInfo: { batchId: '', batchIndex: 1, batchTotal: 1 },
      });
      if (!instantSuccess || !fileId) throw new Error(); // the document has changed once more
      const beside = { fileId, fileName: filename ?? fileName, fileSha1: fileSha };
      await nativeOpen.goOnBeside(copyId, { ...beside, fileVersion: version && fileVersion });
      onMoved({ name, copy: beside.fileName });
    } catch (cause) {
      const message = withReason(translate('文件在别处也有修改，暂时无法另存'), cause);
      const errorCode = cause instanceof UploadError ? cause.ret : undefined;
      throw new TransferError({ code: 'transfer/native_edit_copy_failed', message, errorCode, cause });
    }
    throw uploadCanceled();
  }

  /** The service knows what was sent from here also when that fails. */
  noteSent(copyId: string, fileVersion: number): void {
    this.needs.nativeOpen
      .noteSent(copyId, fileVersion)
      .catch(error => log.warn('[NativeEdit] noteSent failed:', error));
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
