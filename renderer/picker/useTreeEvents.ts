import { type KeyboardEvent, type MouseEvent, type RefObject, useEffect } from 'react';
import { isControl, rowIdOf } from '../fileList/controls/rowEvents';
import { stepOfKey } from '../fileList/rows/stepOfKey';
import { useRowFocus } from '../fileList/rows/useRowFocus';
import type { FolderRow, TreeRow } from './treeRows';

interface TreeEventsOptions {
  container: RefObject<HTMLElement | null>;
  rows: readonly TreeRow[];
  rowHeight: number;
  selectedKey: string;
  scrollToIndex: (index: number, align: 'nearest') => void;
  onToggle: (key: string) => void;
  onSelect: (folder: FolderRow) => void;
}

/**
 * Up and down choose the next folder, right and left open and close it or lead to what is below and above it. The tree
 * has the focus from the start. Spread the answer over the element that holds the rows.
 */
export function useTreeEvents(options: TreeEventsOptions) {
  const { container, rows, rowHeight, selectedKey, scrollToIndex, onToggle, onSelect } = options;
  const folders = rows.filter(row => row.type === 'folder');
  const focus = useRowFocus(container, { count: folders.length, idAt: index => folders[index]!.key });
  useEffect(() => focus.take(selectedKey), []);

  const onClick = ({ target }: MouseEvent) => {
    const folder = folders.find(({ key }) => key === rowIdOf(target));
    if (folder && !isControl(target)) onSelect(folder);
  };
  const onKeyDown = (event: KeyboardEvent) => {
    const { key, target, ctrlKey, metaKey, shiftKey, altKey } = event;
    const folder = folders[focus.indexAfter(0)];
    if (!folder || isControl(target) || ctrlKey || metaKey || shiftKey || altKey) return;
    const moveTo = (next: FolderRow | undefined) => {
      if (!next) return;
      scrollToIndex(rows.indexOf(next), 'nearest');
      focus.take(next.key);
      onSelect(next);
    };
    const step = stepOfKey(key, { container: container.current, rowHeight });
    if (step !== undefined) moveTo(folders[focus.indexAfter(step)]);
    else if (key === 'Enter' || key === ' ') onSelect(folder);
    else if (key === 'ArrowRight' && folder.canExpand && !folder.isExpanded) onToggle(folder.key);
    else if (key === 'ArrowRight') moveTo(folders.find(row => row.parentKey === folder.key));
    else if (key === 'ArrowLeft' && folder.canExpand && folder.isExpanded) onToggle(folder.key);
    else if (key === 'ArrowLeft') moveTo(folders.find(row => row.key === folder.parentKey));
    else return;
    event.preventDefault();
  };
  return { ...focus.events, onClick, onKeyDown };
}
