import { useCallback, useEffect, useState } from 'react';
import type { DroppedFile } from '../../bridge/page/dragDrop';
import { useIsActivePage } from '../foundation/page/activePage';
import { usePlatform } from '../foundation/platform/usePlatform';

const noFiles: DroppedFile[] = [];

/** Local files that are dragged into the window while the page is the one on screen. */
export function useDropFiles() {
  const { dragdrop } = usePlatform();
  const isActive = useIsActivePage();
  const [isDragging, setDragging] = useState(false);
  const [droppedFiles, setDroppedFiles] = useState(noFiles);

  useEffect(() => {
    if (!isActive) return;
    const stops = [
      dragdrop.onDragEnter(() => setDragging(true)),
      // Without a listener here the window would refuse the drop.
      dragdrop.onDragOver(() => {}),
      dragdrop.onDragLeave(() => setDragging(false)),
      dragdrop.onDrop(files => {
        setDragging(false);
        setDroppedFiles(files);
      }),
    ];
    return () => {
      for (const stop of stops) stop();
      setDragging(false);
      setDroppedFiles(noFiles);
    };
  }, [isActive, dragdrop]);

  /** For whoever has taken the files. */
  const clearDropped = useCallback(() => setDroppedFiles(noFiles), []);
  return { isDragging, droppedFiles, clearDropped };
}
