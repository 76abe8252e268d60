import { localDate, localTime } from '../../common/localTime';
import { ListEnd } from '../fileList/controls/ListEnd';
import { FileView } from '../fileList/FileView';
import { toDiskRow } from '../fileList/kinds/fileRow';
import { formatSize } from '../fileList/kinds/formatSize';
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
        ...rowOf(hit),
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

function rowOf(hit: SearchHit) {
  const row = toDiskRow(searchHitToDiskItem(hit));
  const { type, modifyTime, size, highlightSummary: summary = hit.summary } = hit;
  if (type === 'note') {
    const tag = translate('笔记(类型)');
    return { ...row, fileTypeKind: type, typeText: tag, timeText: '—', sizeText: '—', summary, tag };
  }
  return { ...row, timeText: shortTime(modifyTime), sizeText: type === 'dir' ? '—' : formatSize(size) };
}

/** "03-05 09:07" */
const shortTime = (time: number) =>
  time ? `${localDate(time).slice(-5)} ${localTime(time).slice(0, 5)}` : '';
