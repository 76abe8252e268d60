import type { Connection } from './connection';

/**
 * The local paths of files that were dropped or chosen. Pages ask for them at once, but the browser tells them only
 * later: so the event is held back until the paths are here, and then comes a second time.
 */
export class FilePaths {
  private readonly paths = new WeakMap<File, string>();
  private readonly waiting = new Map<number, { files: File[]; resolve(paths: string[]): void }>();
  private lastId = 0;

  constructor(private readonly connection: Connection) {
    connection.listen(message => {
      if (message.kind !== 'paths') return;
      this.waiting.get(message.id)?.resolve(message.paths);
      this.waiting.delete(message.id);
    });
    window.addEventListener('drop', event => this.holdDrop(event), true);
    window.addEventListener('change', event => this.holdChange(event), true);
  }

  pathOf(file: File): string {
    return this.paths.get(file) ?? '';
  }

  /** The host takes the files themselves from here, because only the browser knows where they came from. */
  filesOf(id: number): File[] {
    return this.waiting.get(id)?.files ?? [];
  }

  private holdDrop(event: DragEvent): void {
    const files = [...(event.dataTransfer?.files ?? [])];
    if (!event.isTrusted || !files.length) return;
    stop(event);
    const under = event.target as Node;
    const { clientX, clientY, screenX, screenY, ctrlKey, shiftKey, altKey, metaKey } = event;
    void this.learn(files).then(() => {
      const dataTransfer = new DataTransfer();
      // One tells that there are files. With each more the browser lists all anew, which takes seconds for thousands.
      dataTransfer.items.add(files[0]!);
      Object.defineProperty(dataTransfer, 'files', { value: files });
      const where = { clientX, clientY, screenX, screenY, ctrlKey, shiftKey, altKey, metaKey };
      // A list may have been drawn anew meanwhile, and nobody hears of what happens to its old rows.
      const target = under.isConnected ? under : (document.elementFromPoint(clientX, clientY) ?? document);
      const again = { bubbles: true, cancelable: true, composed: true, dataTransfer, ...where };
      target.dispatchEvent(new DragEvent('drop', again));
    });
  }

  private holdChange(event: Event): void {
    const input = event.target;
    if (!event.isTrusted || !(input instanceof HTMLInputElement) || !input.files?.length) return;
    stop(event);
    void this.learn([...input.files]).then(() => input.dispatchEvent(new Event('change', { bubbles: true })));
  }

  private async learn(files: File[]): Promise<void> {
    const id = ++this.lastId;
    const paths = await new Promise<string[]>(resolve => {
      this.waiting.set(id, { files, resolve });
      this.connection.tell({ kind: 'files', id });
    });
    for (const [index, file] of files.entries()) this.paths.set(file, paths[index] ?? '');
  }
}

function stop(event: Event): void {
  event.stopImmediatePropagation();
  event.preventDefault();
}
