import { useEffect, useEffectEvent } from 'react';
import { useLocation, useSearchParams } from 'react-router';
import { BatchActionBar } from '../fileList/controls/BatchActionBar';
import { Breadcrumb } from '../fileList/controls/Breadcrumb';
import { PageHeader } from '../fileList/controls/PageHeader';
import { barActionsOf, fileKeysOf, moreActionsOf, pageMenuOf, selectionMenuOf } from '../fileList/fileMenus';
import { usePageShortcuts } from '../fileList/rows/usePageShortcuts';
import { usePageMenu } from '../fileList/usePageMenu';
import { translate } from '../foundation/i18n/i18n';
import { useRefreshShortcut } from '../foundation/page/useRefreshShortcut';
import { EmptyState, LoadErrorState, Loading } from '../kit';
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
  const { selection, selectedHits } = hits;
  const { actions, dialogs, leaving, open, prelaunchPlayer } = useHitActions(hits);
  const { openMenu, pageEvents, menuOf } = usePageMenu(selection);
  const refresh = useRefreshShortcut(hits.refresh);
  usePageShortcuts({
    ...fileKeysOf(actions, selectedHits.length),
    onSelectAll: () => selection.setAll(true),
  });

  return (
    <div className="search-page" {...pageEvents}>
      <SearchHeader hasHits={hits.rows.count > 0} />
      {hits.rows.count > 0 ? (
        <HitTable hits={hits} leaving={leaving} onClick={prelaunchPlayer} onOpen={open} onMenu={openMenu} />
      ) : (
        <div className="search-page__empty" role="status">
          <NoHits {...hits} />
        </div>
      )}
      <BatchActionBar
        selectedCount={selectedHits.length}
        selectAll={hits.fileCount > 0 && hits.selectedFiles === hits.fileCount}
        hasMore={!hits.isFinished}
        onSelectAllChange={selection.setAll}
        onCancel={selection.clear}
        actions={barActionsOf(actions)}
        moreActions={moreActionsOf(actions)}
      />
      {menuOf(selectedHits.length ? selectionMenuOf(actions) : pageMenuOf({ refresh }))}
      {dialogs}
    </div>
  );
}

function SearchHeader({ hasHits }: { hasHits: boolean }) {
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
        <span className="search-page__total" role="status">
          {/* With the hits: screen readers say last what came last. */}
          {hasHits && total > 0 && translate('共 {{total}} 个结果', { total })}
        </span>
      }
    />
  );
}

function NoHits({ isLoading, error, refresh }: HitRows) {
  if (error !== undefined) return <LoadErrorState message={error} onRetry={refresh} />;
  if (isLoading) return <Loading text={translate('搜索中...')} />;
  return <EmptyState title={translate('未找到相关内容')} />;
}
