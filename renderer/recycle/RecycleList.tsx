import { useState } from 'react';
import { BatchActionBar } from '../fileList/controls/BatchActionBar';
import { useFileShortcuts } from '../fileList/rows/useFileShortcuts';
import { translate } from '../foundation/i18n/i18n';
import { useRefreshShortcut } from '../foundation/page/useRefreshShortcut';
import { EmptyState, LoadErrorState, Loading, Menu, Skeleton } from '../kit';
import { RecycleQuestions } from './RecycleQuestions';
import { RecycleTable } from './RecycleTable';
import type { RecycleBin } from './useRecycleBin';
import './RecycleList.css';

interface RecycleListProps {
  bin: RecycleBin;
  /** The actions are also in a menu on the rows, and the Delete key works. */
  hasMenu?: boolean;
}

/** The deleted files with everything that can be done with them. Its parent has to be a positioned column. */
export function RecycleList({ bin, hasMenu = false }: RecycleListProps) {
  const { selection, selectedCount, rows } = bin;
  const [menuPosition, setMenuPosition] = useState<{ x: number; y: number }>();
  useRefreshShortcut(bin.refresh);
  useFileShortcuts({
    onSelectAll: () => void bin.selectAll(true),
    onDelete: () => hasMenu && selectedCount > 0 && bin.setQuestion('remove'),
  });

  const actions = [
    { key: 'restore', label: translate('还原'), icon: 'undo', onClick: () => void bin.restore() } as const,
    {
      key: 'remove',
      label: translate('永久删除'),
      icon: 'delete',
      danger: true,
      onClick: () => bin.setQuestion('remove'),
    } as const,
  ];
  return (
    <>
      <RecycleContent bin={bin} onMenu={hasMenu ? setMenuPosition : undefined} />
      <BatchActionBar
        selectedCount={selectedCount}
        selectAll={selectedCount === rows.count}
        onSelectAllChange={isSelected => void bin.selectAll(isSelected)}
        onCancel={selection.clear}
        actions={actions}
      />
      <Menu
        open={menuPosition !== undefined}
        position={menuPosition}
        items={actions}
        onClose={() => setMenuPosition(undefined)}
      />
      <RecycleQuestions bin={bin} />
      {bin.isRestoring && (
        <div className="recycle-restoring" role="status">
          <Loading text={translate('还原中…')} />
        </div>
      )}
    </>
  );
}

function RecycleContent({
  bin,
  onMenu,
}: {
  bin: RecycleBin;
  onMenu?: (at: { x: number; y: number }) => void;
}) {
  const { rows, error, isLoading, isInitialized, isRestoring, refresh } = bin;
  if (rows.count > 0) return <RecycleTable bin={bin} onMenu={onMenu} />;
  return (
    <div className="recycle-empty">
      {error !== undefined ? (
        <LoadErrorState message={translate('加载失败：{{error}}', { error })} onRetry={refresh} />
      ) : isInitialized && !isLoading && !isRestoring ? (
        <EmptyState title={translate('暂无回收站内容')} />
      ) : (
        <Skeleton />
      )}
    </div>
  );
}
