import { useMemo, useState } from 'react';
import { translate } from '../../foundation/i18n/i18n';
import { useAppSelector } from '../../foundation/store/appState';
import { EmptyState, SegmentedSwitch, TabStrip } from '../../kit';
import { selectHasFailedTransfers } from '../model/selectors';
import { useTransfer } from '../useTransfer';
import { LocalEditCopiesDialog } from './copies/LocalEditCopiesDialog';
import { useLocalCopies } from './copies/useLocalCopies';
import { firstTab } from './firstTab';
import type { TransferViewModel } from './model/records';
import {
  type CompletedFilter,
  countTransferTabs,
  selectCompletedRows,
  type TransferTab,
} from './model/tabRows';
import { useTransferViewModel } from './model/useTransferViewModel';
import { SelectionActions } from './SelectionActions';
import { TabActions } from './TabActions';
import { TransferOverview } from './TransferOverview';
import { TransferTable } from './TransferTable';
import { TransferTitleBar } from './TransferTitleBar';
import { TransferVipBanner } from './TransferVipBanner';
import { useBatchEnd } from './useBatchEnd';
import { useExpandedFolders } from './useExpandedFolders';
import { useOfflineTasks } from './useOfflineTasks';
import { useRowActions } from './useRowActions';
import { useTransferSelection } from './useTransferSelection';
import './TransferListPanel.css';

/** All uploads and downloads of the account, and what can be done with them. */
export function TransferListPanel() {
  const [expandedIds, toggleFolder] = useExpandedFolders();
  const model = useTransferViewModel(expandedIds);
  const [tab, setTab] = useState(() => firstTab(model.allTasks));
  const [filter, setFilter] = useState<CompletedFilter>('all');
  const [shownRow, setShownRow] = useState<{ id: string }>();
  const [isBannerClosed, setBannerClosed] = useState(false);
  const [copiesOpenedIn, setCopiesOpenedIn] = useState<string>();
  const transfer = useTransfer({ subscribeTasks: false });
  const hasFailed = useAppSelector(selectHasFailedTransfers);
  const { copies, revealCopy, session, getSessionGeneration } = useLocalCopies(transfer.nativeEditCopies);
  const actions = useRowActions(transfer);
  useOfflineTasks(transfer);

  const all = allRowsOf(model, tab);
  const isCompleted = tab === 'completed';
  const rows = useMemo(
    () => (isCompleted ? selectCompletedRows(all, filter) : all),
    [all, isCompleted, filter],
  );
  const selection = useTransferSelection(rows, model.groupChildIds);

  const show = (nextTab: TransferTab, nextFilter = filter) => {
    setTab(nextTab);
    setFilter(nextFilter);
    setShownRow(undefined);
    selection.clear();
    setCopiesOpenedIn(undefined);
  };
  const isSuccess = useBatchEnd(model, hasFailed, ({ id, dir }) => {
    show('completed', dir === 'up' ? 'uploaded' : 'downloaded');
    setShownRow({ id });
  });

  const counts = countTransferTabs(model);
  const hasCopies = copies !== undefined && tab === 'upload';
  return (
    <div className="transfer-panel">
      {!isBannerClosed && (
        <div className="transfer-panel__banner">
          <TransferVipBanner hasActiveTasks={model.hasActiveTasks} onClose={() => setBannerClosed(true)} />
        </div>
      )}
      <TransferTitleBar
        onOpenCopies={hasCopies ? () => setCopiesOpenedIn(session) : undefined}
        actions={
          selection.rows.length ? (
            <SelectionActions tab={tab} selection={selection} transfer={transfer} />
          ) : (
            <TabActions tab={tab} model={model} hasFailed={hasFailed} transfer={transfer} />
          )
        }
      />
      <div className="transfer-panel__tabs">
        <TabStrip
          label={translate('任务列表')}
          activeKey={tab}
          onChange={next => show(next)}
          items={[
            { key: 'upload', label: translate('上传'), count: counts.upload },
            { key: 'download', label: translate('下载'), count: counts.download },
            { key: 'completed', label: translate('完成'), count: counts.completed },
          ]}
        />
      </div>
      {hasCopies && copiesOpenedIn === session && (
        <LocalEditCopiesDialog
          key={session}
          copies={copies}
          getSessionGeneration={getSessionGeneration}
          onClose={() => setCopiesOpenedIn(undefined)}
        />
      )}
      <div className="transfer-panel__overview">
        {isCompleted ? (
          <SegmentedSwitch
            ariaLabel={translate('类型')}
            value={filter}
            onChange={next => show(tab, next)}
            options={[
              { key: 'all', label: translate('全部') },
              { key: 'uploaded', label: translate('已上传') },
              { key: 'downloaded', label: translate('已下载') },
            ]}
          />
        ) : (
          <TransferOverview model={model} isUpload={tab === 'upload'} isSuccess={isSuccess} />
        )}
      </div>
      {rows.length ? (
        <TransferTable
          rows={rows}
          selection={selection}
          resetKey={`${tab} ${filter}`}
          shown={shownRow}
          completed={isCompleted}
          showType={isCompleted && filter === 'all'}
          actions={actions}
          onToggleGroup={toggleFolder}
          onRevealCopy={revealCopy}
        />
      ) : (
        <div className="transfer-empty">
          <EmptyState title={emptyTextOf(tab)} />
        </div>
      )}
    </div>
  );
}

function emptyTextOf(tab: TransferTab): string {
  if (tab === 'completed') return translate('没有已完成的任务');
  return tab === 'upload' ? translate('没有正在上传的文件') : translate('没有正在下载的文件');
}

/** The model makes a list when it is read: only the one that is shown. */
function allRowsOf(model: TransferViewModel, tab: TransferTab) {
  if (tab === 'completed') return model.completed;
  return tab === 'upload' ? model.uploadRows : model.downloadRows;
}
