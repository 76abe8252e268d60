import type { DiskItem } from '../../common/diskItem';
import type { PasteValue } from '../../common/pasteValue';
import { createServiceToken } from '../foundation/container/ServiceContainer';
import { createLogger } from '../foundation/log';
import type { PlatformAdapter } from '../foundation/platform/PlatformAdapter';

const log = createLogger('ClipboardService');

export const clipboardServiceToken = createServiceToken<ClipboardService>('ClipboardService');

/** Cloud items that were copied or cut in the client. */
export interface CopiedItems {
  action: 'copy' | 'cut';
  items: DiskItem[];
  sourceDirKey: string;
}

export type LocalFiles = Extract<PasteValue, { type: 'file' }>;

interface ClipboardState {
  copied?: CopiedItems;
  /** A file manager has put some on the system's clipboard. */
  hasLocalFiles: boolean;
}

/** `patienceMs`: for so long the file manager waits for the items. Mostly it doesn't wait at all. */
type PasteToLocalListener = (copied: CopiedItems, folder: string, patienceMs?: number) => void;

/**
 * What can be pasted: cloud items that were copied or cut here, and local files. The host puts something on the system's
 * clipboard that stands for the cloud items, so that the file manager can paste them, too.
 */
export class ClipboardService {
  private state: ClipboardState = { hasLocalFiles: false };
  /** All that were ever copied or cut, under the ids that the host knows them by. */
  private readonly contexts = new Map<unknown, CopiedItems>();
  private readonly listeners = new Set<() => void>();
  private readonly pasteToLocalListeners = new Set<PasteToLocalListener>();
  private readonly stops: (() => void)[];
  private turn = 0;

  constructor(private readonly clipboard: PlatformAdapter['clipboard']) {
    this.stops = [
      clipboard.onPasteReceived((...pasted) => this.handlePasteReceived(...pasted)),
      clipboard.onClipboardChanged(() => {
        this.endCut();
        void this.lookForLocalFiles();
      }),
    ];
    void this.lookForLocalFiles();
  }

  readonly getState = (): ClipboardState => this.state;

  readonly follow = (listener: () => void): (() => void) => {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  };

  /** Hears of items that were pasted in the file manager, and in which folder. */
  onPasteToLocal(listener: PasteToLocalListener): () => void {
    this.pasteToLocalListeners.add(listener);
    return () => this.pasteToLocalListeners.delete(listener);
  }

  copy(items: DiskItem[], sourceDirKey: string): Promise<void> {
    return this.hold({ action: 'copy', items, sourceDirKey });
  }

  cut(items: DiskItem[], sourceDirKey: string): Promise<void> {
    return this.hold({ action: 'cut', items, sourceDirKey });
  }

  /** A cut can be pasted once. */
  pasteInApp(): CopiedItems | undefined {
    const { copied } = this.state;
    this.endCut();
    return copied;
  }

  /** To be pasted now: a cut of cloud items that stands in their place ends by it. */
  async getLocalFilePaths(): Promise<LocalFiles | undefined> {
    return localFilesOf(await this.clipboard.nativePaste());
  }

  dispose(): void {
    for (const stop of this.stops) stop();
    this.contexts.clear();
    this.listeners.clear();
    this.pasteToLocalListeners.clear();
  }

  private async hold(copied: CopiedItems): Promise<void> {
    const { clipboard, contexts } = this;
    const contextId = String(contexts.size + 1);
    contexts.set(contextId, copied);
    this.show({ copied });
    try {
      await (copied.action === 'cut' ? clipboard.nativeCut(contextId) : clipboard.nativeCopy(contextId));
    } catch (error) {
      log.error('[ClipboardService] the items can only be pasted in the client:', error);
    }
    await this.lookForLocalFiles();
  }

  private handlePasteReceived(contextId: unknown, folder: string, patienceMs?: number): void {
    const copied = this.contexts.get(contextId);
    if (!copied) {
      log.warn('[ClipboardService.handlePasteReceived] contextId 不在 contextMap 中!', contextId);
      if (patienceMs !== undefined) void this.clipboard.nativeHandOver(folder, false);
      return;
    }
    if (copied.action === 'cut') this.endCut();
    for (const listener of this.pasteToLocalListeners) listener(copied, folder, patienceMs);
  }

  private async lookForLocalFiles(): Promise<void> {
    const turn = ++this.turn;
    const value = await this.clipboard.nativeGetPasteValue().catch((): PasteValue => ({ type: 'none' }));
    if (turn === this.turn) this.show({ hasLocalFiles: localFilesOf(value) !== undefined });
  }

  private endCut(): void {
    if (this.state.copied?.action === 'cut') this.show({ copied: undefined });
  }

  private show(change: Partial<ClipboardState>): void {
    const next = { ...this.state, ...change };
    const { copied, hasLocalFiles } = this.state;
    // Most changes of the system's clipboard concern nobody here.
    if (next.copied === copied && next.hasLocalFiles === hasLocalFiles) return;
    this.state = next;
    for (const listener of this.listeners) listener();
  }
}

const localFilesOf = (value: PasteValue): LocalFiles | undefined =>
  value.type === 'file' && value.filePaths.length > 0 ? value : undefined;
