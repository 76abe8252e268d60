export interface DroppedFile {
  path: string;
  name: string;
  size: number;
  mimeType: string;
}

export type DragDropEvent =
  | { type: 'dragEnter'; files: DroppedFile[] }
  | { type: 'dragOver'; x: number; y: number }
  | { type: 'dragLeave' }
  | { type: 'drop'; files: DroppedFile[] };

/** Files dragged over the page and dropped on it. Everything happens in the page's document. */
export function makeDragDrop(pathForFile: (file: File) => string) {
  const filesOf = (event: DragEvent): DroppedFile[] =>
    Array.from(event.dataTransfer?.files ?? [], file => ({
      path: pathForFile(file),
      name: file.name,
      size: file.size,
      mimeType: file.type,
    }));

  const follow = (
    type: 'dragenter' | 'dragover' | 'dragleave' | 'drop',
    tell: (event: DragEvent) => void,
  ) => {
    const listener = (event: DragEvent) => {
      // Without this the browser refuses the drop, or opens the file in place of the page.
      if (type !== 'dragleave') event.preventDefault();
      tell(event);
    };
    document.addEventListener(type, listener);
    return () => document.removeEventListener(type, listener);
  };

  const methods = {
    onDragEnter: (callback: (files: DroppedFile[]) => void) =>
      follow('dragenter', event => callback(filesOf(event))),
    onDragOver: (callback: (position: { x: number; y: number }) => void) =>
      follow('dragover', event => callback({ x: event.clientX, y: event.clientY })),
    /** Only when the pointer leaves the window, not between elements of the page. */
    onDragLeave: (callback: () => void) =>
      follow('dragleave', event => {
        if (!event.relatedTarget) callback();
      }),
    onDrop: (callback: (files: DroppedFile[]) => void) => follow('drop', event => callback(filesOf(event))),
  };

  return {
    ...methods,
    onDragDropEvent(callback: (event: DragDropEvent) => void) {
      const stops = [
        methods.onDragEnter(files => callback({ type: 'dragEnter', files })),
        methods.onDragOver(position => callback({ type: 'dragOver', ...position })),
        methods.onDragLeave(() => callback({ type: 'dragLeave' })),
        methods.onDrop(files => callback({ type: 'drop', files })),
      ];
      return () => {
        for (const stop of stops) stop();
      };
    },
  };
}
