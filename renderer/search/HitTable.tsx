import { FileListRow } from '../fileList/controls/FileListRow';
import { FileTable } from '../fileList/controls/FileTable';
import { SelectAllCheckbox } from '../fileList/controls/SelectAllCheckbox';
import { toDiskRow } from '../fileList/kinds/fileRow';
import { formatSize } from '../fileList/kinds/formatSize';
import { useFileList } from '../fileList/rows/useFileList';
import { forItemsOf } from '../fileList/rows/useListRows';
import { localDate } from '../foundation/helpers/localDate';
import { translate } from '../foundation/i18n/i18n';
import { useOpenProgress } from '../transfer/nativeEdit/useOpenProgress';
import { HitsEnd } from './HitsEnd';
import { NoteName } from './NoteName';
import type { SearchHit } from './records';
import { searchHitToDiskItem } from './searchHitToDiskItem';
import type { HitRows } from './useHitRows';

interface HitTableProps {
  hits: HitRows;
  leaving: ReadonlySet<string>;
  onClick: (hit: SearchHit) => void;
  onOpen: (hit: SearchHit) => void;
  onMenu: (position: { x: number; y: number }) => void;
}

export function HitTable({ hits, leaving, onClick, onOpen, onMenu }: HitTableProps) {
  const { rows, keyword, selection } = hits;
  const openProgressOf = useOpenProgress();
  const forHit = forItemsOf(rows);
  const { listProps, start, end } = useFileList({
    rows,
    selection,
    resetKey: keyword,
    onClick: forHit(onClick),
    onOpen: forHit(onOpen),
    onMenu,
  });
  return (
    <FileTable
      {...listProps}
      headerLabels={{ modifyTime: translate('上次修改时间') }}
      selectAllSlot={
        <SelectAllCheckbox
          total={hits.fileCount}
          selectedCount={hits.selectedFiles}
          onToggle={hits.selectAll}
        />
      }
    >
      {Array.from({ length: end - start }, (_, offset) => {
        const hit = rows.itemAt(start + offset);
        const { key } = hit;
        return (
          <FileListRow
            key={key}
            {...rowOf(hit)}
            keyword={keyword}
            selected={selection.selected.has(key)}
            dimmed={leaving.has(key)}
            nameField={hit.type === 'note' && <NoteName note={hit} keyword={keyword} />}
            progressSlot={openProgressOf(key)}
            onToggle={selection.toggle}
          />
        );
      })}
      {end >= rows.count && <HitsEnd hits={hits} />}
    </FileTable>
  );
}

function rowOf(hit: SearchHit) {
  const row = toDiskRow(searchHitToDiskItem(hit));
  if (hit.type === 'note') {
    return {
      ...row,
      fileTypeKind: 'note',
      typeText: translate('笔记'),
      timeText: '—',
      sizeText: '—',
    } as const;
  }
  const { type, modifyTime, size } = hit;
  return { ...row, timeText: shortTime(modifyTime), sizeText: type === 'dir' ? '—' : formatSize(size) };
}

/** "03-05 09:07" */
const shortTime = (time: number) =>
  time ? `${localDate(time).slice(-5)} ${new Date(time).toTimeString().slice(0, 5)}` : '';
