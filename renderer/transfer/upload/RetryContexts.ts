import type { UploadContext } from '../model/records';
import type { TransferCore } from '../service/TransferCore';
import type { EditUploads } from './EditUploads';
import type { SafeBoxAccess } from './TransferApi';
import type { UploadContexts } from './UploadContexts';
import { folderOf, isForSafeBox } from './uploadNames';

interface Needs extends Pick<SafeBoxAccess, 'getSafeToken'> {
  core: TransferCore;
  contexts: UploadContexts;
  edits: EditUploads;
}

/** What another try of an upload begins with. */
export class RetryContexts {
  constructor(private readonly needs: Needs) {}

  /** Nothing when that is lost. */
  getUploadRetryContext(taskId: string): UploadContext | undefined {
    const { contexts, edits } = this.needs;
    return edits.withNewestSave(taskId) ?? this.withOpenBox(this.placedInFolder(contexts.get(taskId)));
  }

  /** Nobody keeps the token of an earlier run, and an old one may have run out. */
  private withOpenBox(context: UploadContext | undefined): UploadContext | undefined {
    const safeToken = context && isForSafeBox(context.input) && this.needs.getSafeToken();
    return safeToken ? { ...context, input: { ...context.input, safeToken } } : context;
  }

  private placedInFolder(context: UploadContext | undefined): UploadContext | undefined {
    const { filePaths = [] } = context?.input ?? {};
    if (!context || context.relDir !== undefined || !filePaths.length) return context;
    const relDir = this.relDirOf(context.filePath, filePaths);
    return relDir === undefined ? undefined : { ...context, relDir };
  }

  /** Older lists don't say where in a picked folder a file lay. Nothing for a path that fits several. */
  private relDirOf(filePath: string, picked: readonly string[]): string | undefined {
    const isWindows = this.needs.core.usesWindowsPaths();
    const comparable = (path: string) =>
      (isWindows ? path.replaceAll('\\', '/').toLowerCase() : path).replace(/\/+$/, '');
    const file = comparable(filePath);
    const around = new Set(
      picked.map(comparable).filter(path => file === path || file.startsWith(`${path}/`)),
    );
    if (around.size > 1) return undefined;
    const [root = file] = around;
    if (root === file) return '';
    const original = isWindows ? filePath.replaceAll('\\', '/') : filePath;
    // From the picked folder's own name on; a whole drive has none.
    const above = root.includes('/') ? folderOf(root) : root;
    return folderOf(original.slice(above.length + 1));
  }
}
