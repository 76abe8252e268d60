import { randomUUID } from 'node:crypto';
import { existsSync, lstatSync, mkdirSync, rmSync, unlinkSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { PasteValue } from '../../../common/pasteValue';
import { createMainLogger } from '../../log/logger';
import type { ClipboardFiles, ClipboardMonitor, OfferedFiles } from './ClipboardMonitor';
import type { PastedFiles } from './PastedFiles';

const log = createMainLogger('clipboard-native');

/** `patienceMs`: for so long the file manager waits until the folder is filled. Mostly it doesn't wait at all. */
type Pasted = (context: unknown, pasteDir: string, patienceMs?: number) => void;

interface Placeholder {
  context: unknown;
  callback: Pasted;
}

/** A file manager may put a number behind the name of a pasted copy. */
const placeholderName = /^[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}/;

/**
 * Lets cloud items be pasted in the system's file manager, and local files in pages. Copied cloud items stand on the
 * system's clipboard as an empty placeholder file; where a copy of it appears, the items are wanted. Where file managers
 * ask for what they paste, the items are offered as they are.
 */
export class ClipboardNativeService {
  private static readonly MAX_MAP_SIZE = 100;
  private readonly fileMap = new Map<string, Placeholder>();
  private readonly fileCutMap = new Map<string, Placeholder>();
  /** What the service itself last put on the clipboard. */
  private currentCopyType: 'none' | 'placeHolder' | 'cutPlaceHolder' = 'none';
  private currentContext: unknown;
  private currentCutChangeCallback?: () => void;
  private readonly pasteReceivedListeners: Pasted[] = [];
  private readonly clipboardChangedListeners: (() => void)[] = [];

  constructor(
    private readonly native: ClipboardMonitor,
    /** Only Windows has one of its own, which goes at the end; elsewhere the system clears its temporary folder. */
    private readonly placeholderFolder: { path: string; isOwn: boolean },
    private readonly pastedFiles?: PastedFiles,
  ) {
    log.info('ClipboardNativeService 初始化...');
    native.registerPasteReceiver(newPath => this.handlePasteReceived(newPath));
    native.clipboardChanged(() => this.handleClipboardChanged());
  }

  /** To be waited for before the first question. */
  get ready(): Promise<void> {
    return this.native.ready ?? Promise.resolve();
  }

  copy(context: unknown, callback: Pasted): string {
    this.fileCutMap.clear();
    this.currentCutChangeCallback = undefined;
    return this.place('placeHolder', this.fileMap, { context, callback });
  }

  cut(context: unknown, callback: Pasted, changeCallback: () => void): string {
    this.currentCutChangeCallback = changeCallback;
    return this.place('cutPlaceHolder', this.fileCutMap, { context, callback });
  }

  private place(
    type: 'placeHolder' | 'cutPlaceHolder',
    map: Map<string, Placeholder>,
    entry: Placeholder,
  ): string {
    const uuid = randomUUID();
    map.set(uuid, entry);
    this.evictOldEntries(map);
    this.currentCopyType = type;
    this.currentContext = entry.context;
    const tag = type === 'placeHolder' ? '[copy]' : '[cut]';
    try {
      if (this.pastedFiles && this.native.offer)
        this.native.offer(this.offerOf(entry, type, this.pastedFiles));
      else this.native.copy(this.createTempFile(uuid));
      log.info(`${tag} native.copy 完成，已写入系统剪贴板`);
    } catch (error) {
      log.warn(`${tag} 未能写入系统剪贴板!`, error);
    }
    return uuid;
  }

  /** Each paste of copied items fetches them anew; cut ones are fetched once, and wait until they are taken. */
  private offerOf(entry: Placeholder, type: string, pastedFiles: PastedFiles): OfferedFiles {
    const isCut = type === 'cutPlaceHolder';
    let fetched: Promise<string[]> | undefined;
    const fetch = async () => {
      const wanted = pastedFiles.fetch({
        ask: (...where) => this.tellPasted(entry, ...where),
        onTaken: isCut
          ? () => {
              if (this.currentContext === entry.context) this.clearCutClipboard();
            }
          : undefined,
      });
      // Whoever pastes waits for an answer.
      const paths = await wanted.catch((error): string[] => {
        log.warn('what is pasted cannot be fetched:', error);
        return [];
      });
      if (!isCut || !paths.length) fetched = undefined;
      return paths;
    };
    return {
      isCut,
      fetch: async () => {
        fetched ??= fetch();
        // A file manager that was stopped has moved some of them already.
        return (await fetched).filter(file => existsSync(file));
      },
    };
  }

  /** A cut can be pasted once. */
  paste(): PasteValue {
    return this.getPasteValueInternal(true);
  }

  getPasteValue(): PasteValue {
    return this.getPasteValueInternal(false);
  }

  canPaste(): boolean {
    const files = this.clipboardFiles('canPaste error:');
    return files !== null && (files.filePaths.length > 0 || this.currentCopyType !== 'none');
  }

  readClipboardFilePaths(): ClipboardFiles | null {
    const files = this.clipboardFiles('readClipboardFilePaths error:');
    return files?.filePaths.length ? files : null;
  }

  /** A page has filled the folder for which a file manager waits, or has given up. */
  async handOver(folder: string, isWhole: boolean): Promise<boolean> {
    return (await this.pastedFiles?.handOver(folder, isWhole)) ?? false;
  }

  /** The page that has copied is gone: nobody could fetch its items, and a file manager would wait for them in vain. */
  forgetCopied(): void {
    this.pastedFiles?.giveUp();
    this.fileMap.clear();
    this.fileCutMap.clear();
    this.currentCopyType = 'none';
    this.currentContext = undefined;
    // Where there is no offer, the clipboard may hold something else by now.
    if (this.native.offer) this.native.clearClipboard();
  }

  onPasteReceived(listener: Pasted): void {
    this.pasteReceivedListeners.push(listener);
  }

  onClipboardChanged(listener: () => void): void {
    this.clipboardChangedListeners.push(listener);
  }

  cleanup(): void {
    if (!this.placeholderFolder.isOwn) return;
    try {
      rmSync(this.placeholderFolder.path, { recursive: true, force: true });
      log.info('clipboard temp dir cleaned:', this.placeholderFolder.path);
    } catch (error) {
      log.warn('cleanup failed:', error);
    }
  }

  private clipboardFiles(failure: string): ClipboardFiles | null {
    try {
      return this.native.getClipboardFiles();
    } catch (error) {
      log.warn(failure, error);
      return null;
    }
  }

  private evictOldEntries(map: Map<string, Placeholder>): void {
    for (const uuid of map.keys()) {
      if (map.size <= ClipboardNativeService.MAX_MAP_SIZE) return;
      map.delete(uuid);
    }
  }

  private handlePasteReceived(filePath: string): void {
    log.info('pasteReceiverCallback:', filePath);
    deletePlaceholder(filePath);
    const uuid = placeholderName.exec(path.basename(filePath))?.[0] ?? '';
    const copied = this.fileMap.get(uuid);
    const cut = copied ? undefined : this.fileCutMap.get(uuid);
    const entry = copied ?? cut;
    if (!entry) {
      log.warn('[handlePasteReceived] fileName 未匹配任何 map! 可能是外部文件粘贴');
      return;
    }
    if (cut) {
      this.fileCutMap.clear();
      this.native.clearClipboard();
    }
    this.tellPasted(entry, path.dirname(filePath));
  }

  private tellPasted(
    { context, callback }: Placeholder,
    ...where: [pasteDir: string, patienceMs?: number]
  ): void {
    for (const listener of [callback, ...this.pasteReceivedListeners]) listener(context, ...where);
  }

  private handleClipboardChanged(): void {
    log.info('clipboardChanged');
    const cutChanged = this.currentCutChangeCallback;
    this.currentCutChangeCallback = undefined;
    cutChanged?.();
    for (const listener of this.clipboardChangedListeners) listener();
  }

  private getPasteValueInternal(consume: boolean): PasteValue {
    const files = this.clipboardFiles('getPasteValue error:');
    if (!files) return { type: 'none' };
    const { filePaths, cut } = files;
    if (!filePaths.length) return this.resolveFromEmptyPath(consume);
    const single =
      filePaths.length === 1 ? this.resolveFromSinglePath(path.basename(filePaths[0]!), consume) : null;
    return single ?? { type: 'file', filePaths, isCut: cut };
  }

  private resolveFromEmptyPath(consume: boolean): PasteValue {
    const context = this.currentContext;
    if (this.currentCopyType === 'placeHolder') return { type: 'placeHolder', context };
    if (this.currentCopyType !== 'cutPlaceHolder' || !this.fileCutMap.size) return { type: 'none' };
    if (consume) this.clearCutClipboard();
    return { type: 'cutPlaceHolder', context };
  }

  private resolveFromSinglePath(name: string, consume: boolean): PasteValue | null {
    const copied = this.fileMap.get(name);
    if (copied) return { type: 'placeHolder', context: copied.context };
    const cut = this.fileCutMap.get(name);
    if (!cut) return null;
    if (consume) this.clearCutClipboard();
    return { type: 'cutPlaceHolder', context: cut.context };
  }

  private clearCutClipboard(): void {
    this.currentCopyType = 'none';
    this.currentContext = undefined;
    this.fileCutMap.clear();
    this.native.clearClipboard();
  }

  private createTempFile(uuid: string): string {
    const { path: folder } = this.placeholderFolder;
    mkdirSync(folder, { recursive: true });
    const file = path.join(folder, uuid);
    writeFileSync(file, '', { flag: 'wx' });
    log.info('createTempFile:', file);
    return file;
  }
}

/** Only what is surely ours: the system may report a user's own file or folder here. */
function deletePlaceholder(file: string): void {
  try {
    const about = lstatSync(file, { throwIfNoEntry: false });
    if (about?.isFile() && about.size === 0 && placeholderName.test(path.basename(file))) unlinkSync(file);
  } catch (error) {
    log.warn('deleteTempFile failed:', error);
  }
}
