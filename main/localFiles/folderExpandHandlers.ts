import { channels } from '../../bridge/channels';
import type { FolderExpansion } from '../../common/folderExpansion';
import { text } from '../bridge/checked';
import type { BridgeRegistry } from '../bridge/registry';
import { createMainLogger } from '../log/logger';
import { describeScanError, expandLocalPath, hasLostLetters, leftOutBy } from './expandLocalPath';

const log = createMainLogger('folder-expand-handler');

interface FolderExpandNeeds {
  registry: BridgeRegistry;
  userData: string;
}

/** Tells pages what lies under the paths that a person wants to upload. */
export function registerFolderExpandHandlers({ registry, userData }: FolderExpandNeeds): void {
  registry.handle(channels.fs.expandFolder, async (_page, picked) => {
    log.info('[expandFolder] expanding:', picked);
    try {
      const expansion = await expandLocalPath(text(picked), userData);
      log.info('[expandFolder] done:', countsOf([expansion]));
      return expansion;
    } catch (error) {
      log.error('[expandFolder] failed:', error);
      throw error;
    }
  });

  registry.handle(channels.fs.expandFolders, async (_page, picked) => {
    const paths: unknown[] = Array.isArray(picked) ? picked : [];
    log.info(`[expandFolders] expanding ${paths.length} path(s)`);
    const expansions = await Promise.all(paths.map(each => expandOrExplain(each, userData)));
    log.info('[expandFolders] done:', countsOf(expansions));
    return expansions;
  });
}

/** One path that can't be expanded must not keep the others from being uploaded. */
async function expandOrExplain(picked: unknown, userData: string): Promise<FolderExpansion> {
  try {
    return await expandLocalPath(text(picked), userData);
  } catch (error) {
    log.error(`[expandFolders] failed: "${picked}"`, error);
    const failure = error as NodeJS.ErrnoException;
    const isMissing = failure.code === 'ENOENT' && !hasLostLetters(failure);
    const why = isMissing ? leftOutBy('source/missing') : describeScanError(error);
    return { files: [], dirs: [], isDirectory: false, ...why };
  }
}

function countsOf(expansions: FolderExpansion[]): string {
  const files = expansions.reduce((sum, expansion) => sum + expansion.files.length, 0);
  const dirs = expansions.reduce((sum, expansion) => sum + expansion.dirs.length, 0);
  return `${files} files, ${dirs} dirs`;
}
