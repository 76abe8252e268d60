import { type DragEvent, useEffect, useRef, useState } from 'react';
import type { DiskItem } from '../../common/diskItem';
import { rowIdOf } from '../fileList/controls/rowEvents';
import type { ListRows } from '../fileList/rows/useListRows';
import { indexOfRow, type RowSelection } from '../fileList/rows/useRowSelection';
import { useDropFiles } from '../fileList/useDropFiles';
import { isStandIn } from './givenNames';

interface DraggingOptions {
  rows: ListRows<DiskItem>;
  selection: RowSelection;
  selectedItems: DiskItem[];
  onMove: (items: DiskItem[], folder: DiskItem) => void;
  /** Local ones, dropped on a folder or beside all of them. */
  onDropFiles: ((paths: string[], folder?: DiskItem) => void) | undefined;
}

const none: DiskItem[] = [];

/** What is dragged over the page: its own rows, to move them into a folder, or files from outside. */
export function useDragging({ rows, selection, selectedItems, onMove, onDropFiles }: DraggingOptions) {
  /** Rows of the page. */
  const [dragged, setDragged] = useState(none);
  const isOwn = dragged.length > 0;
  /** The folder under the pointer, which would take them. */
  const [target, setTarget] = useState<DiskItem>();
  /** The same at the moment of the drop, which may come before the next drawing. */
  const newestTarget = useRef<DiskItem>(undefined);
  const aimAt = (folder: DiskItem | undefined) => {
    newestTarget.current = folder;
    setTarget(folder);
  };
  // Only folders take rows of the page, and while nobody else listens, the pointer shows that.
  const isDropping = useDropFiles(isOwn ? undefined : onDropFiles, () => newestTarget.current);
  const hasEnded = !isOwn && !isDropping;
  useEffect(() => {
    if (hasEnded) aimAt(undefined);
  }, [hasEnded]);

  const itemAt = (place: EventTarget): DiskItem | undefined => {
    const index = indexOfRow(rows, rowIdOf(place));
    return index < 0 ? undefined : rows.itemAt(index);
  };
  const folderAt = (place: EventTarget): DiskItem | undefined => {
    const item = itemAt(place);
    const takesThem = item?.isDir && !isStandIn(item) && !dragged.some(({ key }) => key === item.key);
    return takesThem ? item : undefined;
  };

  const followPointer = (event: DragEvent) => {
    const { dataTransfer } = event;
    if (!isOwn && !dataTransfer.types.includes('Files')) return;
    const folder = folderAt(event.target);
    aimAt(folder);
    if (!folder) return;
    event.preventDefault();
    dataTransfer.dropEffect = isOwn ? 'move' : 'copy';
  };

  return {
    isOwn,
    target,
    /** Files would go into the open folder. */
    isOverPage: isDropping && !target,
    /** For the element that holds the rows. */
    events: {
      onDragStart({ target: row, dataTransfer }: DragEvent) {
        const item = itemAt(row);
        if (!item) return;
        const isSelected = selection.selected.has(rowIdOf(row)!);
        const items = isSelected ? selectedItems.filter(each => !isStandIn(each)) : [item];
        dataTransfer.effectAllowed = 'move';
        dataTransfer.setData('text/plain', items.map(({ key }) => key).join(','));
        // Beside the pointer: a picture of the whole row would hide the folder that is to take it.
        const icon = (row as Element).querySelector('[data-row-name]')?.previousElementSibling;
        if (icon) dataTransfer.setDragImage(icon, -12, -12);
        setDragged(items);
        // Nothing else moves the pointer meanwhile. The end itself is told to the row alone, which may have gone out of
        // view, and with it out of the page. But whoever lets go in another window may come back with files of that.
        for (const sign of ['pointermove', 'dragend'])
          window.addEventListener(sign, () => setDragged(none), { once: true });
      },
      // The pointer may be let go before it moves on: the first of the two decides then.
      onDragEnter: followPointer,
      onDragOver: followPointer,
      onDragLeave({ currentTarget, relatedTarget }: DragEvent) {
        if (!currentTarget.contains(relatedTarget as Node | null)) aimAt(undefined);
      },
      onDrop(event: DragEvent) {
        const folder = isOwn && folderAt(event.target);
        if (!folder) return;
        event.preventDefault();
        setDragged(none);
        onMove(dragged, folder);
      },
    },
  };
}
