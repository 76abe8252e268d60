import { channels } from '../../bridge/channels';
import type { Shell, ShellPage } from '../../shell/types';
import { text } from '../bridge/checked';
import type { BridgeRegistry } from '../bridge/registry';
import type { NativeEdit } from './NativeEdit';
import { isSafeBaseName } from './records/editNames';
import { isNativeEditTarget } from './records/editTargets';

interface EditCopyHandlerNeeds {
  registry: BridgeRegistry;
  shell: Shell;
  nativeEdit: NativeEdit;
}

/** Serves the local copies of edits that did not reach the cloud. */
export function registerEditCopyHandlers({ registry, shell, nativeEdit }: EditCopyHandlerNeeds): void {
  const { nativeOpen } = channels;

  registry.handle(nativeOpen.listRetainedCopies, async page => {
    const access = nativeEdit.accessOf(page);
    const copies = await access?.context.edits.copies.listRetainedCopies();
    return access?.isCurrent() && copies ? copies : [];
  });

  registry.handle(nativeOpen.revealRetainedCopy, async (page, id) => {
    const access = nativeEdit.accessOf(page);
    if (!access || typeof id !== 'string') return false;
    const file = await access.context.edits.copies.resolveRetainedCopy(id);
    if (!file || !access.isCurrent()) return false;
    shell.desktop.showItemInFolder(file);
    return true;
  });

  registry.handle(nativeOpen.revealTaskCopy, async (page, copy) => {
    const access = nativeEdit.accessOf(page);
    const { id, target, latestId } = Object(copy);
    const latest = latestId ?? undefined;
    const isValid =
      typeof id === 'string' &&
      isNativeEditTarget(target) &&
      isSafeBaseName(target.fileName) &&
      ['string', 'undefined'].includes(typeof latest);
    if (!access || !isValid) return false;
    const file = await access.context.edits.copies.resolveTaskCopy(id, target, latest);
    if (!file || !access.isCurrent()) return false;
    shell.desktop.showItemInFolder(file);
    return true;
  });

  const mayUpload = (page: ShellPage, copyId: unknown): copyId is string => {
    const context = nativeEdit.accessOf(page)?.context;
    const isFree = (fileId: string) => context?.pages.isFreeFor(page, fileId) === true;
    return typeof copyId === 'string' && context?.edits.copies.canUploadCopy(copyId, isFree) === true;
  };

  registry.handle(nativeOpen.canUploadCopy, mayUpload);

  registry.handle(nativeOpen.nextTurn, (page, copyId) =>
    mayUpload(page, copyId) ? nativeEdit.accessOf(page)?.context.edits.copies.nextTurn(copyId) : undefined,
  );

  registry.handle(nativeOpen.noteSent, (page, copyId, fileVersion) => {
    if (Number.isSafeInteger(fileVersion))
      nativeEdit.accessOf(page)?.context.edits.copies.noteSent(text(copyId), fileVersion);
  });

  registry.handle(nativeOpen.retainPendingCopy, async (page, copyId) => {
    const context = nativeEdit.accessOf(page)?.context;
    if (!context || typeof copyId !== 'string') return false;
    return context.edits.copies.retainPendingCopy(copyId, fileId => context.pages.owns(page, fileId));
  });

  registry.handle(nativeOpen.resumeSave, (page, copyId) =>
    nativeEdit.accessOf(page)?.context.ensureManager().resumeSave(text(copyId)),
  );
}
