import type x11 from 'x11';
import { createMainLogger } from '../../log/logger';
import type { ClipboardFiles, ClipboardMonitor } from './ClipboardMonitor';
import { readCopiedFiles } from './xclip';

const log = createMainLogger('clipboard-native');
const noFiles: ClipboardFiles = { filePaths: [], cut: false };

/**
 * The clipboard under X11. It tells of changes, and keeps what files there are, since they can't be asked for at
 * once. Where a file manager pasted something can't be learnt here. So `copy` only empties the clipboard: a
 * placeholder on it would be pasted as an empty file, and nobody would take it away again.
 */
export class X11ClipboardMonitor implements ClipboardMonitor {
  private files = noFiles;
  private turn = 0;
  private ownChanges = 0;
  private readonly listeners: (() => void)[] = [];
  private readonly clipboard = this.watch();
  /** Changes are told from then on, and what was there before them has been read; so has each change since. */
  ready = this.clipboard.then(
    () => this.read(this.turn),
    error => log.warn('[clipboard-monitor] the clipboard cannot be watched:', error),
  );

  copy(): void {
    this.clearClipboard();
  }

  getClipboardFiles(): ClipboardFiles {
    return this.files;
  }

  registerPasteReceiver(): void {}

  clipboardChanged(listener: () => void): void {
    this.listeners.push(listener);
  }

  clearClipboard(): void {
    this.files = noFiles;
    this.turn += 1;
    this.clipboard.then(
      clear => {
        this.ownChanges += 1;
        clear();
      },
      () => {}, // told once, by the constructor
    );
  }

  /** Answers how to empty the clipboard. */
  private async watch(): Promise<() => void> {
    const { default: x11 } = await import('x11');
    const { client, screen } = await new Promise<Parameters<Parameters<typeof x11.createClient>[0]>[1]>(
      (resolve, reject) => {
        const connecting = x11.createClient((error, display) => (error ? reject(error) : resolve(display)));
        connecting.on('error', reject);
      },
    );
    const selection = await new Promise<number>((resolve, reject) =>
      client.InternAtom(false, 'CLIPBOARD', (error, atom) => (error ? reject(error) : resolve(atom))),
    );
    client.on('event', event => {
      if (event.name === 'SelectionNotify' && event.selection === selection) this.hearChange(event.owner);
    });
    const fixes = await new Promise<Parameters<Parameters<typeof client.require>[1]>[1]>((resolve, reject) =>
      client.require('fixes', (error, found) => (error ? reject(error) : resolve(found))),
    );
    const { SetSelectionOwner, SelectionWindowDestroy, SelectionClientClose } = fixes.SelectionEventMask;
    const changes = SetSelectionOwner | SelectionWindowDestroy | SelectionClientClose;
    fixes.SelectSelectionInput(screen[0]!.root, selection, changes);
    return () => client.SetSelectionOwner(0, selection);
  }

  private hearChange(owner: number): void {
    if (owner === 0 && this.ownChanges > 0) {
      this.ownChanges -= 1;
      return;
    }
    const turn = ++this.turn;
    this.ready = this.read(turn);
    void this.ready.then(() => {
      if (turn === this.turn) for (const listener of this.listeners) listener();
    });
  }

  private async read(turn: number): Promise<void> {
    // Whatever can't be read holds no files for us.
    const files = await readCopiedFiles().catch(() => noFiles);
    if (turn === this.turn) this.files = files;
  }
}
