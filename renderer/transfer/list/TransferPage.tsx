import { useState } from 'react';
import type { TransferTaskStatus } from '../../../common/transferTask';
import { PageHeader } from '../../fileList/controls/PageHeader';
import { translate } from '../../foundation/i18n/i18n';
import { useAppSelector } from '../../foundation/store/appState';
import { Button, TabStrip } from '../../kit';
import { attempt } from '../../kit/message/attempt';
import type { TransferDirection } from '../model/records';
import { selectHasFailedTransfers } from '../model/selectors';
import { useTransfer } from '../useTransfer';
import { TransferList } from './TransferList';
import { useTransferLists } from './useTransferLists';
import './TransferPage.css';

/** The uploads and downloads of the account, and what can be done with all of them at once. */
export function TransferPage() {
  const { startAll, pauseAll, cancelAll, retryAllFailed } = useTransfer({ subscribeTasks: false });
  const { uploads, downloads } = useTransferLists();
  const [direction, setDirection] = useState<TransferDirection>('upload');
  const tasks = direction === 'upload' ? uploads : downloads;
  const hasFailed = useAppSelector(selectHasFailedTransfers);
  const isAny = (...statuses: TransferTaskStatus[]) => tasks.some(({ status }) => statuses.includes(status));

  const actions = [
    {
      label: translate('全部开始'),
      isPossible: isAny('paused', 'failed', 'canceled'),
      run: () => startAll.runOrThrow(direction),
    },
    {
      label: translate('全部暂停'),
      isPossible: isAny('preparing', 'queued', 'running'),
      run: () => pauseAll.runOrThrow(direction),
    },
    {
      label: translate('全部取消'),
      isPossible: isAny('preparing', 'queued', 'running', 'paused'),
      run: () => cancelAll.runOrThrow(direction),
    },
    { label: translate('重试失败项'), isPossible: hasFailed, run: () => retryAllFailed.runOrThrow() },
  ];
  return (
    <div className="transfer-page">
      <PageHeader
        titleSlot={<h1 className="transfer-page__title">{translate('任务列表')}</h1>}
        actionsSlot={actions.map(({ label, isPossible, run }) => (
          <Button key={label} variant="text" disabled={!isPossible} onClick={() => void attempt(run)}>
            {label}
          </Button>
        ))}
      />
      <div className="transfer-page__tabs">
        <TabStrip
          label={translate('任务列表')}
          activeKey={direction}
          onChange={setDirection}
          items={[
            { key: 'upload', label: translate('上传') },
            { key: 'download', label: translate('下载') },
          ]}
        />
      </div>
      <TransferList key={direction} tasks={tasks} />
    </div>
  );
}
