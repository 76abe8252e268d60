import { type KeyboardEvent, useEffect, useEffectEvent, useRef } from 'react';
import type { DiskItem } from '../../../common/diskItem';
import { FileThumb } from '../../fileList/controls/FileThumb';
import { entryAttributes } from '../../fileList/controls/fileEntry';
import { gridRoles, gridSize } from '../../fileList/controls/gridRoles';
import { ListBars } from '../../fileList/controls/ListBars';
import { isControl, useRowEvents } from '../../fileList/controls/rowEvents';
import { extOfItem, fileKindOfItem } from '../../fileList/kinds/fileKinds';
import { formatSize } from '../../fileList/kinds/formatSize';
import { stepOfKey } from '../../fileList/rows/stepOfKey';
import { useRowFocus } from '../../fileList/rows/useRowFocus';
import { useVirtualWindow } from '../../fileList/useVirtualWindow';
import { Checkbox, EllipsisText } from '../../kit';
import '../../fileList/controls/FileListRow.css';

const rowHeight = 44;

interface DriveFileListProps {
  items: readonly DiskItem[];
  folderKey: string;
  picked: ReadonlyMap<string, DiskItem>;
  onToggle: (item: DiskItem) => void;
  onEnter: (folder: DiskItem) => void;
}

/** A click picks a row, a double-click enters a folder; so do Space and Enter. */
export function DriveFileList({ items, folderKey, picked, onToggle, onEnter }: DriveFileListProps) {
  const list = useRef<HTMLDivElement>(null);
  const shown = useVirtualWindow(list, { count: items.length, columns: 1, rowHeight, resetKey: folderKey });
  const focus = useRowFocus(list, { count: items.length, idAt: index => items[index]!.key });
  const takeFirst = useEffectEvent(() => items[0] && focus.take(items[0].key));
  useEffect(() => void takeFirst(), [folderKey, items.length > 0]);
  const itemOf = (id: string) => items.find(({ key }) => key === id)!;
  const events = useRowEvents({
    onClick: id => onToggle(itemOf(id)),
    onOpen(id) {
      const item = itemOf(id);
      if (!item.isDir) return;
      // The first click was the beginning of the second, and has picked the folder, or let go of it.
      onToggle(item);
      onEnter(item);
    },
    onEnter(id) {
      const item = itemOf(id);
      if (item.isDir) onEnter(item);
      else onToggle(item);
    },
  });
  const keys = {
    onKeyDown(event: KeyboardEvent) {
      const step = stepOfKey(event.key, { container: list.current, rowHeight });
      if (step === undefined || isControl(event.target)) {
        events.onKeyDown(event);
        return;
      }
      event.preventDefault();
      const next = focus.indexAfter(step);
      shown.scrollToIndex(next, 'nearest');
      focus.take(items[next]!.key);
    },
  };
  return (
    <div
      {...gridRoles.grid}
      {...gridSize({ rowCount: items.length })}
      ref={list}
      className="drive-picker__list"
      tabIndex={-1}
      {...events}
      {...focus.events}
      {...keys}
    >
      <div style={{ height: shown.topSpacer }} />
      {items.slice(shown.startIndex, shown.endIndex).map((item, offset) => (
        <div
          key={item.key}
          {...gridRoles.row}
          {...entryAttributes({
            id: item.key,
            selected: picked.has(item.key),
            rowIndex: shown.startIndex + offset + 1,
          })}
          className="file-row"
        >
          <span {...gridRoles.cell}>
            <Checkbox
              tabIndex={-1}
              aria-label={item.name}
              checked={picked.has(item.key)}
              onChange={() => onToggle(item)}
            />
          </span>
          <span {...gridRoles.cell} className="file-row__name">
            <FileThumb
              src={item.thumbUrl}
              fallbackType={fileKindOfItem(item)}
              fallbackExt={extOfItem(item)}
              size={28}
            />
            <EllipsisText text={item.name} />
          </span>
          <span {...gridRoles.cell}>{!item.isDir && formatSize(item.size)}</span>
        </div>
      ))}
      <div style={{ height: shown.bottomSpacer }} />
      <ListBars />
    </div>
  );
}
