import { ListEnd } from '../fileList/controls/ListEnd';
import { FileView } from '../fileList/FileView';
import { toDiskRow } from '../fileList/kinds/fileRow';
import { formatSize } from '../fileList/kinds/formatSize';
import type { DayBounds } from '../fileList/kinds/listTime';
import { useDayBounds } from '../fileList/rows/useDayBounds';
import { translate } from '../foundation/i18n/i18n';
import { useOpenProgress } from '../transfer/nativeEdit/useOpenProgress';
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

export function HitTable({ hits, leaving, ...actions }: HitTableProps) {
  const { rows, keyword, selection } = hits;
  const openProgressOf = useOpenProgress();
  const bounds = useDayBounds();
  return (
    <FileView
      {...actions}
      rows={rows}
      selection={selection}
      selectedCount={hits.selectedFiles}
      selectableCount={hits.fileCount}
      hasMore={!hits.isFinished}
      place={keyword}
      headerLabels={{ modifyTime: translate('上次修改时间') }}
      entryOf={hit => ({
        ...rowOf(hit, bounds),
        keyword,
        dimmed: leaving.has(hit.key),
        progressSlot: openProgressOf(hit.key),
      })}
      end={
        <ListEnd
          count={rows.count}
          isLoading={hits.isLoading}
          isFinished={hits.isFinished}
          error={hits.error}
          endText={translate('已显示全部结果')}
          onMore={hits.loadMore}
          onRetry={hits.refresh}
        />
      }
    />
  );
}

function rowOf(hit: SearchHit, bounds: DayBounds) {
  const row = toDiskRow(searchHitToDiskItem(hit), undefined, bounds);
  const { type, modifyTime, size, highlightSummary: summary = hit.summary } = hit;
  if (type === 'note') {
    const tag = translate('笔记(类型)');
    return { ...row, fileTypeKind: type, typeText: tag, timeText: '—', sizeText: '—', summary, tag };
  }
  return {
    ...row,
    timeText: modifyTime ? row.timeText : '',
    sizeText: type === 'dir' ? '—' : formatSize(size),
  };
}
