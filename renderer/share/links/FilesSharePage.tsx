import { useEffect, useEffectEvent, useMemo } from 'react';
import { useNavigate } from 'react-router';
import { BatchActionBar } from '../../fileList/controls/BatchActionBar';
import { Breadcrumb } from '../../fileList/controls/Breadcrumb';
import { ListContent } from '../../fileList/controls/ListContent';
import { PageHeader } from '../../fileList/controls/PageHeader';
import { useListRows } from '../../fileList/rows/useListRows';
import { usePageShortcuts } from '../../fileList/rows/usePageShortcuts';
import { usePageMenu } from '../../fileList/usePageMenu';
import { translate } from '../../foundation/i18n/i18n';
import { useRetries } from '../../foundation/network/useRetries';
import { useIsActivePage } from '../../foundation/page/activePage';
import { useRefreshShortcut } from '../../foundation/page/useRefreshShortcut';
import { useAppSelector } from '../../foundation/store/appState';
import { NoticeBar, RetryButton } from '../../kit';
import type { ShareItem } from '../records';
import { ShareList } from './ShareList';
import { useShare } from './useShare';
import { useShareActions } from './useShareActions';
import './FilesSharePage.css';

const keyOf = ({ shareKey }: ShareItem) => shareKey;
/** The service has put them in order. */
const view = { listKey: 'shares', compare: () => 0 };

/** The links that the user has made, and what became of them. */
export function FilesSharePage() {
  const { items, finished, loading, error } = useAppSelector(state => state.share);
  const { loadShares, loadMore, refresh } = useShare();
  const navigate = useNavigate();
  const start = useEffectEvent(() => void loadShares.run());
  useEffect(() => start(), []);
  // By itself only where there is nothing else to look at: a long list would begin anew.
  const state = loading ? 'other' : error === undefined || items.length ? 'done' : 'failed';
  useRetries(useIsActivePage() ? state : 'other', refresh.run);

  const keyed = useMemo(() => items.filter(keyOf), [items]);
  const { rows, selection, selectedItems, clearSelection } = useListRows(keyed, keyOf, view);
  const actions = useShareActions({ selected: selectedItems, clearSelection });
  const { openMenu, pageEvents, menuOf } = usePageMenu(selection);
  const failure = error === undefined ? undefined : translate('加载失败：{{error}}', { error });
  const refreshEntry = useRefreshShortcut(() => void refresh.run());
  usePageShortcuts({
    onSelectAll: () => selection.setAll(true),
  });

  return (
    <div className="share-page" {...pageEvents}>
      <PageHeader
        titleSlot={
          <Breadcrumb
            items={[
              { key: 'home', label: translate('首页'), onClick: () => void navigate('/') },
              { key: 'shares', label: translate('我的分享') },
            ]}
          />
        }
      />
      {failure && items.length > 0 && (
        <div className="share-page__notice">
          <NoticeBar
            isNews
            text={failure}
            action={<RetryButton variant="text" size="small" onRetry={refresh.run} />}
          />
        </div>
      )}
      <ListContent
        count={items.length}
        isLoading={!finished}
        failure={failure && !items.length ? { message: failure } : undefined}
        empty={{ title: translate('暂无分享内容'), hint: translate('分享文件后会显示在这里') }}
        onRetry={refresh.run}
      >
        <ShareList
          rows={rows}
          keyless={items.filter(item => !keyOf(item))}
          selection={selection}
          selectedCount={selectedItems.length}
          onVisit={actions.visit}
          onMenu={openMenu}
          onMore={loadMore.run}
        />
      </ListContent>
      <BatchActionBar
        selectedCount={selectedItems.length}
        selectAll={selectedItems.length === rows.count}
        hasMore={!finished}
        onSelectAllChange={selection.setAll}
        onCancel={selection.clear}
        actions={actions.bar}
        moreActions={actions.more}
      />
      {menuOf(selectedItems.length ? actions.menu : [{ key: 'refresh', ...refreshEntry }])}
      {actions.dialogs}
    </div>
  );
}
