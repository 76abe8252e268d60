import path from 'node:path';
import { channels } from '../../../bridge/channels';
import type { Shell, ShellPage } from '../../../shell/types';
import { text, texts } from '../../bridge/checked';
import type { BridgeRegistry } from '../../bridge/registry';
import { tellPages } from '../../bridge/tellPages';
import { createMainLogger } from '../../log/logger';
import { ClipboardNativeService } from './ClipboardNativeService';
import { readFilePaths, writeFilePaths } from './filePaths';
import { getClipboardMonitor } from './loader';
import { PastedFiles } from './PastedFiles';

const log = createMainLogger('ipc:clipboard');
const nothing = () => {};

interface ClipboardHandlerNeeds {
  shell: Shell;
  registry: BridgeRegistry;
}

/** Serves the system's clipboard: text, files, and the cloud items that pages copy and cut. */
export function registerClipboardHandlers({ shell, registry }: ClipboardHandlerNeeds): void {
  const { clipboard } = channels;

  // At once: it removes what the last run has left.
  const pastedFiles = new PastedFiles(path.join(shell.app.folder('userData'), 'pasted'));
  let service: ClipboardNativeService | undefined;
  /** Made at the first use: until then nobody needs to watch the clipboard. */
  const started = () => (service ??= startService(shell, registry, pastedFiles));
  const native = async () => {
    await started().ready;
    return started();
  };
  const followed = new WeakSet<ShellPage>();
  /** Only the page itself knows what it has copied. */
  const follow = (page: ShellPage) => {
    if (followed.has(page)) return;
    followed.add(page);
    for (const gone of [page.navigated, page.closed]) gone.on(() => service?.forgetCopied());
  };

  registry.handle(clipboard.readText, () => shell.desktop.readClipboardText());
  registry.handle(clipboard.writeText, (_page, value) => shell.desktop.writeClipboardText(text(value)));
  registry.handle(clipboard.readFilePaths, () =>
    readFilePaths(async () => (await native()).readClipboardFilePaths()?.filePaths ?? []),
  );
  registry.handle(clipboard.writeFilePaths, (_page, files) => writeFilePaths(texts(files)));

  registry.handle(clipboard.nativeCopy, async (page, context) => {
    log.info('[ipc:clipboard] nativeCopy handler, context:', context);
    follow(page);
    const uuid = started().copy(context, nothing);
    log.info('[ipc:clipboard] nativeCopy done, uuid:', uuid);
    return uuid;
  });
  registry.handle(clipboard.nativeCut, async (page, context) => {
    log.info('[ipc:clipboard] nativeCut handler, context:', context);
    follow(page);
    const uuid = started().cut(context, nothing, nothing);
    log.info('[ipc:clipboard] nativeCut done, uuid:', uuid);
    return uuid;
  });
  registry.handle(clipboard.nativeHandOver, async (_page, folder, isWhole) =>
    (await native()).handOver(text(folder), isWhole === true),
  );
  registry.listen(clipboard.forgetPasted, () => pastedFiles.dropCopies());
  registry.handle(clipboard.nativePaste, async () => (await native()).paste());
  registry.handle(clipboard.nativeCanPaste, async () => (await native()).canPaste());
  registry.handle(clipboard.nativeGetPasteValue, async () => (await native()).getPasteValue());
}

function startService(
  { app }: Shell,
  registry: BridgeRegistry,
  pastedFiles: PastedFiles,
): ClipboardNativeService {
  const isOwn = process.platform === 'win32';
  const folder = isOwn ? path.join(app.folder('appData'), 'Valdren/HarbelApp/clipboard') : app.folder('temp');
  const service = new ClipboardNativeService(getClipboardMonitor(), { path: folder, isOwn }, pastedFiles);
  service.onPasteReceived((...pasted) =>
    tellPages({ app, registry }, channels.clipboard.onPasteReceived, ...pasted),
  );
  service.onClipboardChanged(() => tellPages({ app, registry }, channels.clipboard.onClipboardChanged));
  app.willQuit.on(() => service.cleanup());
  return service;
}
