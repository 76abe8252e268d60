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

  const copiesFor = (page: ShellPage) => {
    const context = nativeEdit.accessOf(page)?.context;
    const mayUpload = (fileId: string) => context?.pages.isFreeFor(page, fileId) === true;
    return { copies: context?.edits.copies, mayUpload };
  };

  registry.handle(nativeOpen.canUploadCopy, (page, copyId, replacedSha1) => {
    const { copies, mayUpload } = copiesFor(page);
    const replaced = replacedSha1 ?? undefined;
    if (typeof copyId !== 'string' || !['string', 'undefined'].includes(typeof replaced)) return false;
    return copies?.canUploadCopy(copyId, mayUpload, replaced) === true;
  });

  registry.handle(nativeOpen.nextTurn, (page, copyId) => {
    const { copies, mayUpload } = copiesFor(page);
    return copies?.nextTurn(text(copyId), mayUpload);
  });

  registry.handle(nativeOpen.beginBeside, (page, copyId, fileName) => {
    const { copies, mayUpload } = copiesFor(page);
    return copies?.beginBeside(text(copyId), text(fileName), mayUpload);
  });

  registry.handle(nativeOpen.noteSent, (page, copyId, fileVersion) => {
    if (Number.isSafeInteger(fileVersion)) copiesFor(page).copies?.noteSent(text(copyId), fileVersion);
  });

  registry.handle(nativeOpen.retainPendingCopy, async (page, copyId) => {
    const context = nativeEdit.accessOf(page)?.context;
    if (!context || typeof copyId !== 'string') return false;
    return context.edits.copies.retainPendingCopy(copyId, fileId => context.pages.owns(page, fileId));
  });
}
