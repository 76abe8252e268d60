import { useEffect, useEffectEvent, useState } from 'react';
import { useLocation, useSearchParams } from 'react-router';
import { BatchActionBar } from '../fileList/controls/BatchActionBar';
import { Breadcrumb } from '../fileList/controls/Breadcrumb';
import { PageHeader } from '../fileList/controls/PageHeader';
import { barActionsOf, moreActionsOf, selectionMenuOf } from '../fileList/fileMenus';
import { usePageShortcuts } from '../fileList/rows/usePageShortcuts';
import { translate } from '../foundation/i18n/i18n';
import { useRefreshShortcut } from '../foundation/page/useRefreshShortcut';
import { EmptyState, LoadErrorState, Loading, Menu } from '../kit';
import { beaconSearchResultShow } from '../telemetry/usageBeacon';
import { HitTable } from './HitTable';
import { useHitActions } from './useHitActions';
import { type HitRows, useHitRows } from './useHitRows';
import { useNoteSearchTotal, useSearch, useSearchKeyword, useSearchTotal } from './useSearch';
import './SearchResultPage.css';

/** Everything of the drive whose name holds the keyword in the address. */
export function SearchResultPage() {
  const { search } = useSearch();
  const { key } = useLocation();
  const wanted = useSearchParams()[0].get('q');
  const start = useEffectEvent(() => {
    if (wanted) void search.run(wanted);
  });
  // The same keyword again means another look.
  useEffect(() => start(), [wanted, key]);
  useEffect(() => beaconSearchResultShow(), []);

  const hits = useHitRows();
  const { selection, selectedHits, isAllSelected, selectAll } = hits;
  const { actions, dialogs, leaving, open, prelaunchPlayer } = useHitActions(hits);
  const [menuPosition, setMenuPosition] = useState<{ x: number; y: number }>();
  useRefreshShortcut(hits.refresh);
  usePageShortcuts({
    onSelectAll: () => selectAll(true),
    onRename: () => selectedHits.length === 1 && !actions.rename?.disabled && actions.rename?.onClick(),
    onDelete: () => selectedHits.length > 0 && actions.delete?.onClick(),
    onDownload: () => {
      const download = actions.download ?? actions.turboDownload;
      if (!download?.disabled) download?.onClick();
    },
    onPreview: () => selectedHits.length === 1 && open(selectedHits[0]!),
  });

  return (
    <div className="search-page">
      <SearchHeader />
      {hits.rows.count > 0 ? (
        <HitTable
          hits={hits}
          leaving={leaving}
          onClick={prelaunchPlayer}
          onOpen={open}
          onMenu={setMenuPosition}
        />
      ) : (
        <div className="search-page__empty">
          <NoHits {...hits} />
        </div>
      )}
      <BatchActionBar
        selectedCount={selectedHits.length}
        selectAll={isAllSelected}
        onSelectAllChange={selectAll}
        onCancel={selection.clear}
        actions={barActionsOf(actions)}
        moreActions={moreActionsOf(actions)}
      />
      <Menu
        open={menuPosition !== undefined}
        position={menuPosition}
        items={selectionMenuOf(actions)}
        onClose={() => setMenuPosition(undefined)}
      />
      {dialogs}
    </div>
  );
}

function SearchHeader() {
  const keyword = useSearchKeyword();
  const total = useSearchTotal() + useNoteSearchTotal();
  return (
    <PageHeader
      titleSlot={
        <Breadcrumb
          items={[
            { key: 'title', label: translate('搜索结果') },
            { key: 'keyword', label: `“${keyword}”` },
          ]}
        />
      }
      actionsSlot={
        total > 0 && <span className="search-page__total">{translate('共 {{total}} 个结果', { total })}</span>
      }
    />
  );
}

function NoHits({ status, isSearching, error, refresh }: HitRows) {
  if (status === 'error') {
    return <LoadErrorState message={error || translate('搜索失败，请重试')} onRetry={refresh} />;
  }
  if (status === 'loaded' && !isSearching) return <EmptyState title={translate('未找到相关内容')} />;
  return <Loading text={translate('搜索中...')} />;
}
