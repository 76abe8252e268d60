import { type KeyboardEvent, type MouseEvent, useMemo, useRef } from 'react';
import { isControl, rowIdOf } from '../../fileList/controls/rowEvents';
import { formatSize } from '../../fileList/kinds/formatSize';
import { stepOfKey } from '../../fileList/rows/stepOfKey';
import { useRowFocus } from '../../fileList/rows/useRowFocus';
import { useVirtualWindow } from '../../fileList/useVirtualWindow';
import { Checkbox, EllipsisText } from '../../kit';
import type { OfflineTorrentFile } from '../offline/offlineRecords';

const rowHeight = 36;

interface TorrentFileListProps {
  files: readonly OfflineTorrentFile[];
  /** By their places in the list. */
  selected: ReadonlySet<number>;
  onSelect: (selected: ReadonlySet<number>) => void;
}

/** A torrent may hold thousands of files. Arrows lead from one to the next, and Space chooses it or not. */
export function TorrentFileList({ files, selected, onSelect }: TorrentFileListProps) {
  const list = useRef<HTMLDivElement>(null);
  const shown = useVirtualWindow(list, { count: files.length, columns: 1, rowHeight });
  const rows = useMemo(() => ({ count: files.length, idAt: String }), [files]);
  const focus = useRowFocus(list, rows);

  const toggle = (index: number) => {
    const next = new Set(selected);
    if (!next.delete(index)) next.add(index);
    onSelect(next);
  };
  const onClick = ({ target }: MouseEvent) => {
    const id = rowIdOf(target);
    if (id !== undefined && !isControl(target)) toggle(Number(id));
  };
  const onKeyDown = (event: KeyboardEvent) => {
    const { key, ctrlKey, metaKey, altKey } = event;
    if (ctrlKey || metaKey || altKey) return;
    const step = stepOfKey(key, { container: list.current, rowHeight });
    if (step !== undefined) {
      const index = focus.indexAfter(step);
      shown.scrollToIndex(index, 'nearest');
      focus.take(String(index));
    } else if (key === ' ') toggle(focus.indexAfter(0));
    else return;
    event.preventDefault();
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it listens for its rows
    <div
      ref={list}
      className="offline-files__list"
      tabIndex={-1}
      {...focus.events}
      onClick={onClick}
      onKeyDown={onKeyDown}
    >
      <div style={{ height: shown.topSpacer }} />
      {files.slice(shown.startIndex, shown.endIndex).map(({ filename, filesize }, place) => {
        const index = shown.startIndex + place;
        return (
          // biome-ignore lint/a11y/useSemanticElements: one row of many has the focus
          <div
            key={index}
            className="offline-files__row"
            role="checkbox"
            aria-checked={selected.has(index)}
            data-row-id={index}
            tabIndex={-1}
          >
            <span aria-hidden="true">
              <Checkbox tabIndex={-1} checked={selected.has(index)} onChange={() => toggle(index)} />
            </span>
            <EllipsisText className="offline-files__name" text={filename} />
            <span className="offline-files__size">{formatSize(filesize)}</span>
          </div>
        );
      })}
      <div style={{ height: shown.bottomSpacer }} />
    </div>
  );
}
