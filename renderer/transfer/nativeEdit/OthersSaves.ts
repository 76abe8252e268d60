import type { DiskItem } from '../../../common/diskItem';
import { fitFileName } from '../../../common/fileNames';
import type { EditTarget } from '../../../common/nativeOpen';
import { translate } from '../../foundation/i18n/i18n';
import { withReason } from '../../foundation/network/failureText';
import type { PlatformAdapter } from '../../foundation/platform/PlatformAdapter';
import { TransferError } from '../model/errors';
import type { InstantUploadRequest, InstantUploadResult } from '../model/records';

/** As many letters as the service takes. */
const longestName = 255;

interface Needs {
  nativeOpen: PlatformAdapter['nativeOpen'];
  /** The cloud file as it is now, if it is still where it was. Fails when that can't be told. */
  findFile(target: EditTarget): Promise<DiskItem | undefined>;
  listFolder(dirKey: string): Promise<DiskItem[]>;
  checkInstantUpload(request: InstantUploadRequest): Promise<InstantUploadResult>;
  /** What somebody else has saved under this name is listed as `copy` now. */
  onListed(names: { name: string; copy: string }): void;
}

/** Several people may edit one document: a save replaces nothing that isn't known here or listed beside it. */
export class OthersSaves {
  /** The names for contents of files. One whose answer got lost is asked for again, and not listed twice. */
  private readonly copies = new Map<string, string>();
  private readonly listed = new Set<string>();

  constructor(private readonly needs: Needs) {}

  /**
   * Whether a save of this copy may go to its cloud file now. Fails when that can't be told, or when what the file holds
   * can't be listed: then the save has to wait.
   */
  async makeWay(target: EditTarget, copyId: string | undefined): Promise<boolean> {
    const { nativeOpen, findFile } = this.needs;
    const asked = new Set<string>();
    for (;;) {
      const file = await findFile(target);
      if (!file || (copyId && !(await nativeOpen?.canUploadCopy(copyId)))) return false;
      const { sha = '' } = file;
      if (this.listed.has(contentOf(file))) return true;
      if (copyId && sha && (await nativeOpen?.canUploadCopy(copyId, sha))) return true;
      if (!sha || asked.has(sha)) throw cannotList();
      asked.add(sha);
      await this.list(target, file, sha).catch(error => {
        throw cannotList(error);
      });
    }
  }

  /** Sends nothing: the service has the content. If it wants to have it sent, the file has changed once more. */
  private async list(target: EditTarget, file: DiskItem, fileSha: string): Promise<void> {
    const { listFolder, checkInstantUpload, onListed } = this.needs;
    const { fileName: name, pdirKey, ppdirKey } = target;
    const content = contentOf(file);
    const fileName = this.copies.get(content) ?? freeNameOf(name, await listFolder(pdirKey));
    this.copies.set(content, fileName);
    const { instantSuccess, filename: copy = fileName } = await checkInstantUpload({
      pdirKey,
      ppdirKey,
      fileName,
      fileSize: file.size,
      fileSha,
      fileMd5: '',
      fileExistOption: 2,
      extInfo: { batchId: '', batchIndex: 1, batchTotal: 1 },
    });
    if (!instantSuccess) return;
    this.listed.add(content);
    onListed({ name, copy });
  }
}

const contentOf = ({ key, sha }: DiskItem) => `${key} ${sha}`;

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
