import { useState } from 'react';
import { gridRoles, gridSize } from '../../fileList/controls/gridRoles';
import { ListBody } from '../../fileList/controls/ListBody';
import { ListEnd } from '../../fileList/controls/ListEnd';
import { SelectAllCheckbox } from '../../fileList/controls/SelectAllCheckbox';
import { useDayBounds } from '../../fileList/rows/useDayBounds';
import { useFileList } from '../../fileList/rows/useFileList';
import { forItemsOf, type ListRows } from '../../fileList/rows/useListRows';
import type { RowSelection } from '../../fileList/rows/useRowSelection';
import { translate } from '../../foundation/i18n/i18n';
import { useAppSelector } from '../../foundation/store/appState';
import type { ShareItem } from '../records';
import { ShareListRow } from './ShareListRow';
import { toShareRow } from './shareRows';
import '../../fileList/controls/FileTable.css';
import '../../fileList/controls/FileListRow.css';
import './ShareList.css';

interface ShareListProps {
  rows: ListRows<ShareItem>;
  /** Links that the service has sent without a key, so that nothing can be done with them. */
  keyless: readonly ShareItem[];
  selection: RowSelection;
  selectedCount: number;
  onVisit: (item: ShareItem) => void;
  onMenu: (position: { x: number; y: number }) => void;
  onMore: () => Promise<unknown>;
}

export function ShareList({ rows, keyless, selection, selectedCount, onVisit, ...props }: ShareListProps) {
  const { loading, finished, error } = useAppSelector(state => state.share);
  /** Whose codes are readable. */
  const [revealed, setRevealed] = useState<Record<string, boolean>>({});
  const { listProps, start, end } = useFileList({
    rows,
    // A menu is about one link.
    selection: { ...selection, include: id => selection.set(new Set([id])) },
    onOpen: forItemsOf(rows)(onVisit),
    onMenu: props.onMenu,
  });
  const bounds = useDayBounds();
  const drawRow = (item: ShareItem, key: string, id?: string, rowIndex?: number) => (
    <ShareListRow
      key={key}
      id={id}
      rowIndex={rowIndex}
      row={toShareRow(item, bounds)}
      selected={id !== undefined && selection.selected.has(id)}
      onToggle={selection.toggle}
      onVisit={() => onVisit(item)}
      isRevealed={revealed[key] ?? false}
      onReveal={() => setRevealed({ ...revealed, [key]: !revealed[key] })}
    />
  );
  const heads = [
    translate('名称'),
    translate('提取码'),
    translate('浏览次数'),
    translate('下载次数'),
    translate('分享时间'),
    translate('到期时间'),
  ];
  return (
    <div
      {...gridRoles.grid}
      {...gridSize({ label: translate('我的分享'), rowCount: rows.count + 1 })}
      className="file-table share-list"
    >
      <div {...gridRoles.row} className="file-table__head">
        <span {...gridRoles.head}>
          <SelectAllCheckbox
            total={rows.count}
            selectedCount={selectedCount}
            hasMore={!finished}
            onToggle={selection.setAll}
          />
        </span>
        {heads.map(label => (
          <span key={label} {...gridRoles.head}>
            {label}
          </span>
        ))}
      </div>
      <ListBody
        {...listProps}
        attributes={gridRoles.body}
        margin={20}
        end={
          <>
            {keyless.map((item, place) => drawRow(item, `without key ${place}`))}
            <ListEnd
              count={rows.count}
              isLoading={loading}
              isFinished={finished}
              error={finished ? undefined : error}
              endText={translate('已经到底了')}
              onMore={() => void props.onMore()}
              onRetry={props.onMore}
            />
          </>
        }
      >
        {Array.from({ length: end - start }, (_, offset) => {
          const id = rows.idAt(start + offset);
          return drawRow(rows.itemAt(start + offset), id, id, start + offset + 2);
        })}
      </ListBody>
    </div>
  );
}
