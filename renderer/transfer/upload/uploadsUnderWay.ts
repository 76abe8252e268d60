import { isTerminalTransferStatus } from '../../../common/transferTask';
import type { TransferCore } from '../service/TransferCore';
import type { CloudFolders } from './CloudFolders';
import { replaces } from './Replacements';
import { albumOf, type UploadContexts } from './UploadContexts';
import { isForSafeBox, uploadFileNameOf } from './uploadNames';

export interface UploadWay {
  /** The chosen one, and those below it as far as they have been made. */
  folders: string[];
  /** The name of the file there whose place it takes. */
  replaced?: string;
  albumId?: number;
}

interface Needs {
  core: TransferCore;
  contexts: UploadContexts;
  folders: CloudFolders;
}

/** Where uploads under way lead. Edits know that themselves. */
export function uploadsUnderWay({ core, contexts, folders }: Needs): UploadWay[] {
  const rows = core.getTransferStateView().uploads;
  return rows.flatMap(({ id, status }) => {
    const context = contexts.get(id);
    const isUnderWay = status !== 'paused' && !isTerminalTransferStatus(status);
    if (!context || !isUnderWay || context.input.nativeEditFileId || isForSafeBox(context.input)) return [];
    const { input, filePath } = context;
    const replaced = replaces(context) && uploadFileNameOf(input, filePath, core.usesWindowsPaths());
    return [{ folders: folders.wayOf(context), albumId: albumOf(context), ...(replaced && { replaced }) }];
  });
}
