import type { ReactNode } from 'react';
import { BatchActionBar } from '../fileList/controls/BatchActionBar';
import { ListContent } from '../fileList/controls/ListContent';
import { pageMenuOf } from '../fileList/fileMenus';
import { useFileShortcuts } from '../fileList/rows/useFileShortcuts';
import { usePageMenu } from '../fileList/usePageMenu';
import { translate } from '../foundation/i18n/i18n';
import { useRefreshShortcut } from '../foundation/page/useRefreshShortcut';
import { Loading } from '../kit';
import { RecycleQuestions } from './RecycleQuestions';
import { RecycleTable, type RecycleTableProps } from './RecycleTable';
import type { RecycleBin } from './useRecycleBin';
import './RecycleList.css';

interface RecycleListProps {
  bin: RecycleBin;
  /** The head of the page. */
  children: ReactNode;
}

/** A page of the deleted files, with everything that can be done with them. */
export function RecycleList({ bin, children }: RecycleListProps) {
  const { selection, selectedCount, rows } = bin;
  const { openMenu, pageEvents, menuOf } = usePageMenu(selection);
  const refresh = useRefreshShortcut(bin.refresh);
  useFileShortcuts({
    onSelectAll: () => selection.setAll(true),
    onDelete: () => selectedCount > 0 && bin.askToRemove(),
  });

  const actions = [
    { key: 'restore', label: translate('还原'), icon: 'undo', onClick: () => void bin.restore() } as const,
    {
      key: 'remove',
      label: translate('永久删除'),
      icon: 'delete',
      danger: true,
      onClick: bin.askToRemove,
    } as const,
  ];
  return (
    <div className="recycle-page" {...pageEvents}>
      {children}
      <RecycleContent bin={bin} onMenu={openMenu} />
      <BatchActionBar
        selectedCount={selectedCount}
        selectAll={selectedCount === rows.count}
        onSelectAllChange={selection.setAll}
        onCancel={selection.clear}
        actions={actions}
      />
      {menuOf(selectedCount ? actions : pageMenuOf({ refresh }))}
      <RecycleQuestions bin={bin} />
      {bin.isRestoring && (
        <div className="recycle-restoring" role="status">
          <Loading text={translate('还原中…')} />
        </div>
      )}
    </div>
  );
}

function RecycleContent({ bin, onMenu }: RecycleTableProps) {
  const { rows, error, isLoading, isInitialized, isRestoring, refresh } = bin;
  return (
    <ListContent
      count={rows.count}
      isLoading={!isInitialized || isLoading || isRestoring}
      failure={
        // Where only the next page is missing, the end of the list tells it.
        error === undefined || (isInitialized && rows.count > 0)
          ? undefined
          : { message: rows.count > 0 ? error : translate('加载失败：{{error}}', { error }) }
      }
      empty={{ title: translate('暂无回收站内容'), hint: translate('删除的文件会显示在这里') }}
      onRetry={refresh}
    >
      <RecycleTable bin={bin} onMenu={onMenu} />
    </ListContent>
  );
}
