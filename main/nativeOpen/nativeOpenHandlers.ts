import { channels } from '../../bridge/channels';
import type { NativeOpenTarget, PlacedItem } from '../../common/nativeOpen';
import { numberOrNothing, text, textOrNothing } from '../bridge/checked';
import type { BridgeRegistry } from '../bridge/registry';
import { createMainLogger } from '../log/logger';
import type { AppStorage } from '../storage/AppStorage';
import type { TransferRecoveryCoordinator } from '../transfer/TransferRecoveryCoordinator';
import type { EditStorage } from './EditStorage';
import type { NativeEdit } from './NativeEdit';
import { dropCopies } from './reclaim/dropCopies';
import { EditReclamation } from './reclaim/EditReclamation';
import { isSafeBaseName } from './records/editNames';
import { isNativeEditTarget } from './records/editTargets';
import type { SafeBoxCopies } from './SafeBoxCopies';
import { recoverUnsentEdits } from './UnsentEdits';

const log = createMainLogger('ipc:nativeOpen');

const hourMs = 60 * 60 * 1000;

interface NativeOpenHandlerNeeds {
  registry: BridgeRegistry;
  nativeEdit: NativeEdit;
  safeBoxCopies: SafeBoxCopies;
  editStorage: EditStorage;
  appStorage: AppStorage;
  recovery: TransferRecoveryCoordinator;
}

/** Serves cloud files that are edited in local applications. */
export function registerNativeOpenHandlers({
  registry,
  nativeEdit,
  safeBoxCopies,
  editStorage,
  appStorage,
  recovery,
}: NativeOpenHandlerNeeds): void {
  const { nativeOpen } = channels;
  const reclamation = new EditReclamation({ storage: editStorage, appStorage, recovery });
  setInterval(() => void attempt('reclaim edit copies', () => reclamation.runDaily()), hourMs).unref();

  registry.handle(nativeOpen.open, async (page, input) => {
    const access = nativeEdit.accessOf(page);
    if (!access) throw new Error('No authenticated caller for native edit');
    const target = toNativeOpenTarget(input);
    if (target.source === 'safe-box') return safeBoxCopies.open(page, target);
    const { context } = access;
    const { pages, edits, manager } = context;
    const { fileId } = target;
    pages.register(page);
    const isInUse = manager?.hasActiveEdit(fileId) || edits.backups.hasPendingBackup(fileId);
    if (isInUse && !pages.isFreeFor(page, fileId)) throw new Error('Native edit is active in another window');
    pages.bind(fileId, page);
    await context.ensureManager().startOpen(target);
  });

  registry.handle(nativeOpen.cancel, (page, fileId) => {
    const context = nativeEdit.accessOf(page)?.context;
    if (context && safeBoxCopies.remove(fileId)) return;
    if (context?.pages.owns(page, fileId)) context.manager?.cancelOpen(fileId);
  });

  registry.handle(nativeOpen.followItems, async (page, items) => {
    const manager = nativeEdit.accessOf(page)?.context.manager;
    if (Array.isArray(items)) await manager?.followItems(items.filter(isPlacedItem));
  });

  registry.handle(nativeOpen.goOnBeside, async (page, copyId, file) => {
    const context = nativeEdit.accessOf(page)?.context;
    const { fileId, fileName, fileSha1, fileVersion } = Object(file);
    if (!context || !isSafeBaseName(fileName)) throw new Error('Invalid native edit target');
    const content = { fileSha1: text(fileSha1), fileVersion: numberOrNothing(fileVersion) };
    context.pages.bind(text(fileId), page);
    await context.ensureManager().goOnBeside(text(copyId), { fileId, fileName, ...content });
  });

  registry.handle(nativeOpen.settleSaves, async (page, fileIds) => {
    const only = Array.isArray(fileIds) ? new Set(fileIds) : undefined;
    await nativeEdit.accessOf(page)?.context.manager?.settleSaves(only);
  });

  registry.handle(nativeOpen.listCopyFolders, page => {
    const records = nativeEdit.accessOf(page)?.context.edits.sessions.listRecords() ?? [];
    return [...new Set(records.map(({ pdirKey }) => pdirKey))];
  });

  registry.handle(nativeOpen.dropCopies, async (page, keys) => {
    const context = nativeEdit.accessOf(page)?.context;
    if (!context || !Array.isArray(keys)) return;
    const manager = context.ensureManager();
    await dropCopies(keys, { storage: editStorage, edits: context.edits, manager });
  });

  registry.handle(nativeOpen.listPendingBackups, async page => {
    const access = nativeEdit.accessOf(page);
    if (!access) return [];
    const { context, isCurrent } = access;
    const { pages, edits } = context;
    pages.register(page);
    await attempt('recover unsent edits', () =>
      recoverUnsentEdits(
        edits,
        fileId => context.manager?.hasActiveEdit(fileId) ?? false,
        reclamation.hooksFor(page, access),
      ),
    );
    if (!isCurrent()) return [];
    if (edits.sessions.recordIds().length)
      await attempt('restore active edit watches', async () =>
        context.ensureManager().restoreActiveWatches(),
      );
    if (!isCurrent()) return [];
    const own = edits.backups.listPendingBackups().filter(({ fileId }) => pages.isFreeFor(page, fileId));
    for (const { fileId, backupPath } of own) {
      pages.bind(fileId, page);
      editStorage.folders.rememberEditPath(backupPath);
    }
    return own;
  });

  registry.handle(nativeOpen.cleanupBackup, async (page, backupPath, keep) => {
    const context = nativeEdit.accessOf(page)?.context;
    const isValid =
      typeof backupPath === 'string' && ['boolean', 'undefined'].includes(typeof (keep ?? undefined));
    if (!context || !isValid) return;
    const { backups } = context.edits;
    const fileId = backups.getBackupFileId(backupPath);
    if (fileId === undefined || context.pages.isFreeFor(page, fileId))
      await backups.cleanup(backupPath, keep === true);
  });
}

/** What a page has sent, if it can be opened. */
function toNativeOpenTarget(value: unknown): NativeOpenTarget {
  const { fileName, fileSha1, fileVersion, source } = Object(value);
  const isKnown = source === 'drive' || source === 'safe-box';
  if (!isNativeEditTarget(value) || !isSafeBaseName(fileName) || !isKnown)
    throw new Error('Invalid native edit target');
  return {
    ...(value as NativeOpenTarget),
    fileSha1: textOrNothing(fileSha1) ?? '',
    fileVersion: numberOrNothing(fileVersion),
  };
}

function isPlacedItem(value: unknown): value is PlacedItem {
  const { key, name, isDir, parentKey } = Object(value);
  return [key, name, parentKey].every(field => typeof field === 'string') && typeof isDir === 'boolean';
}

async function attempt(what: string, work: () => Promise<unknown>): Promise<void> {
  try {
    await work();
  } catch (error) {
    log.error(`${what} failed:`, error);
  }
}
