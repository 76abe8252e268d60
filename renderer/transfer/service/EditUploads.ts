/*
 * Checks that the cloud file an edited copy goes back to is still the right one, and rebuilds the
 * context for another try of an upload. A context that lacks its relative folder gets one worked
 * out from the paths that were picked.
 */
import type { EditTarget } from '../../../common/nativeOpen';
import { translate } from '../../foundation/i18n/i18n';
import { TransferError } from '../model/errors';
import type { UploadContext } from '../model/records';
import { folderOf } from '../upload/uploadNames';
import type { EditUploads as Contract, TransferParts } from './parts';

/** Uploads that send an edited copy back, and what another try of any upload begins with. */
export class EditUploads implements Contract {
  constructor(private readonly parts: TransferParts) {}

  async assertNativeEditTarget(
    target: EditTarget,
    _localPath: string,
    localCopyId: string | undefined,
    check: () => void,
  ): Promise<void> {
    const { validateNativeEditTarget } = this.parts.deps;
    let isValid = false;
    try {
      // Thrown inside the try, so a missing verifier ends as the same check failure as one that
      // throws.
      if (!validateNativeEditTarget) throw new Error('Native edit target verifier is missing');
      isValid = await validateNativeEditTarget(target, localCopyId);
    } catch (cause) {
      // Runs after the wait on both ways out; what it throws goes before the errors about the
      // target.
      check();
      const message = translate('无法核对本地编辑回传目标');
      throw new TransferError({ code: 'transfer/native_edit_target_check_failed', message, cause });
    }
    check();
    if (isValid) return;
    throw new TransferError({
      code: 'transfer/native_edit_target_changed',
      errorReason: 'native_edit_target_changed',
      message: translate('文件已被移动、重命名或删除，本次修改不会同步到云端'),
    });
  }

  getUploadRetryContext(taskId: string): UploadContext | undefined {
    const context = this.parts.intake.uploadContexts.get(taskId);
    const { filePaths = [] } = context?.input ?? {};
    if (!context || context.relDir !== undefined || !filePaths.length) return context;
    const relDir = this.relDirOf(context.filePath, filePaths);
    // A path that fits several picked folders gives no context at all. Otherwise a copy is
    // returned and the stored context stays as it was.
    return relDir === undefined ? undefined : { ...context, relDir };
  }

  /** Older lists don't say where in a picked folder a file lay. Nothing for a path that fits several. */
  private relDirOf(filePath: string, picked: readonly string[]): string | undefined {
    const isWindows = this.parts.core.usesWindowsPaths();
    const comparable = (path: string) =>
      (isWindows ? path.replaceAll('\\', '/').toLowerCase() : path).replace(/\/+$/, '');
    const file = comparable(filePath);
    // The added slash keeps `/a/bc` from counting as inside `/a/b`. The set merges a folder that
    // was picked twice.
    const around = new Set(
      picked.map(comparable).filter(path => file === path || file.startsWith(`${path}/`)),
    );
    if (around.size > 1) return undefined;
    // If no picked path holds the file, it counts as picked itself and gets an empty folder.
    const [root = file] = around;
    if (root === file) return '';
    const original = isWindows ? filePath.replaceAll('\\', '/') : filePath;
    // From the picked folder's own name on; a whole drive has none.
    const above = root.includes('/') ? folderOf(root) : root;
    // For `C:\Docs\Trip\a\1.jpg` with `C:\Docs\Trip` picked, `c:/docs` is cut off, `Trip/a/1.jpg`
    // is left and the result is `Trip/a`, in its own spelling.
    return folderOf(original.slice(above.length + 1));
  }
}
