import { pathToFileURL } from 'node:url';
import { createMainLogger } from '../../log/logger';
import type { ClipboardFiles, ClipboardMonitor, OfferedFiles } from './ClipboardMonitor';
import { X11Selection } from './X11Selection';
import { readCopiedFiles } from './xclip';

const log = createMainLogger('clipboard-native');
const noFiles: ClipboardFiles = { filePaths: [], cut: false };

/**
 * The clipboard under X11. It tells of changes, and keeps what files there are, since they can't be asked for at
 * once. Where a file manager pastes something can't be learnt here, but it asks the clipboard's owner for the files
 * and waits for them. So files are offered, and never asked for while the offer is ours: that would fetch them.
 */
export class X11ClipboardMonitor implements ClipboardMonitor {
  private files = noFiles;
  private offered?: OfferedFiles;
  /** Ends with the next change of the clipboard. */
  private turn = new AbortController();
  /** Those that the server hasn't told back yet. */
  private ownChanges = 0;
  private readonly listeners: (() => void)[] = [];
  private readonly selection = X11Selection.open({
    changed: owner => this.hearChange(owner),
    asked: () => this.fetchOffered(),
  });
  /** Settles when the clipboard has been read: at the start, and again after each change. */
  ready = this.selection.then(
    () => this.read(this.turn.signal),
    error => log.warn('[clipboard-monitor] the clipboard cannot be watched:', error),
  );

  /** Not for placeholders: one would be pasted as an empty file, and nobody would take it away again. */
  copy(): void {}

  offer(files: OfferedFiles): void {
    this.offered = files;
    this.change(selection => selection.own());
  }

  getClipboardFiles(): ClipboardFiles {
    return this.files;
  }

  registerPasteReceiver(): void {}

  clipboardChanged(listener: () => void): void {
    this.listeners.push(listener);
  }

  /** Removes only what this client has put there. */
  clearClipboard(): void {
    if (!this.offered) return;
    this.offered = undefined;
    this.change(selection => selection.clear());
  }

  private change(how: (selection: X11Selection) => void): void {
    this.files = noFiles;
    // What others had there no longer matters: one that hangs would be waited for, and a late look would fetch the offer.
    this.turn.abort();
    this.selection.then(
      selection => {
        this.ownChanges += 1;
        how(selection);
      },
      () => {}, // told once, by the constructor
    );
  }

  private async fetchOffered(): Promise<string> {
    const { offered } = this;
    const paths = (await offered?.fetch()) ?? [];
    if (!paths.length) return '';
    return [offered?.isCut ? 'cut' : 'copy', ...paths.map(path => pathToFileURL(path).href)].join('\n');
  }

  private hearChange(owner: 'nobody' | 'us' | 'others'): void {
    if (this.ownChanges > 0) {
      // Changes come in order: one by another program was made before this client's own.
      if (owner !== 'others') this.ownChanges -= 1;
      return;
    }
    this.offered = undefined;
    this.turn.abort();
    this.turn = new AbortController();
    const { signal } = this.turn;
    this.ready = this.read(signal);
    void this.ready.then(() => {
      if (!signal.aborted) for (const listener of this.listeners) listener();
    });
  }

  private async read(signal: AbortSignal): Promise<void> {
    // Whatever can't be read holds no files for us.
    const files = await readCopiedFiles(signal).catch(() => noFiles);
    if (!signal.aborted) this.files = files;
  }
}
