import type { DroppedFile } from '../../../bridge/page/dragDrop';
import type {} from '../../../bridge/page/globals';
import type { DragDrop } from './PlatformAdapter';

/** While a drag moves, its files can't be seen yet; its types can. */
const carriesFiles = (event: DragEvent) => event.dataTransfer?.types.includes('Files') ?? false;

const droppedFiles = (event: DragEvent): DroppedFile[] =>
  Array.from(event.dataTransfer?.files ?? [], file => ({
    path: globalThis.vdGetPathForFile?.(file) ?? '',
    name: file.name,
    // The browser goes to the disk for each, and the page waits: for thousands of files nearly a second.
    get size() {
      return file.size;
    },
    mimeType: file.type,
  }));

function follow(type: 'dragenter' | 'dragover' | 'drop', tell: (event: DragEvent) => void): () => void {
  const listener = (event: DragEvent) => {
    if (!carriesFiles(event)) return;
    event.preventDefault();
    tell(event);
  };
  document.addEventListener(type, listener);
  return () => document.removeEventListener(type, listener);
}

export function makeDragDrop(): DragDrop {
  const takers = new Set<(files: DroppedFile[]) => void>();
  /**
   * Whoever listened when the files were let go. The drop itself comes only when their paths are known, and with thousands
   * of files or on a busy machine somebody may have gone to another page by then.
   */
  let chosen: typeof takers | undefined;
  const followDrops = () => {
    if (chosen) return;
    chosen = new Set();
    follow('drop', event => {
      const files = droppedFiles(event);
      for (const take of chosen!) take(files);
    });
    const choose = () => {
      chosen = new Set(takers);
    };
    for (const type of ['dragenter', 'dragover']) document.addEventListener(type, choose);
  };
  const single: Omit<DragDrop, 'onDragDropEvent'> = {
    onDragEnter: listener => follow('dragenter', event => listener(droppedFiles(event))),
    onDragOver: listener => follow('dragover', event => listener({ x: event.clientX, y: event.clientY })),
    onDragLeave(listener) {
      const leave = (event: DragEvent) => {
        // Between two elements of the page there is a related target; there is none outside the window.
        if (!event.relatedTarget) listener();
      };
      document.addEventListener('dragleave', leave);
      return () => document.removeEventListener('dragleave', leave);
    },
    onDrop(listener) {
      followDrops();
      takers.add(listener);
      return () => takers.delete(listener);
    },
  };
  return {
    ...single,
    onDragDropEvent(listener) {
      const stops = [
        single.onDragEnter(files => listener({ type: 'dragEnter', files })),
        single.onDragOver(position => listener({ type: 'dragOver', ...position })),
        single.onDragLeave(() => listener({ type: 'dragLeave' })),
        single.onDrop(files => listener({ type: 'drop', files })),
      ];
      return () => {
        for (const stop of stops) stop();
      };
    },
  };
}
