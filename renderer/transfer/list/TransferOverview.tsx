import { useUser } from '../../foundation/account/useUser';
import { translate } from '../../foundation/i18n/i18n';
import { joinClasses, TransferWheel } from '../../kit';
import type { TransferViewModel } from './model/records';
import './TransferOverview.css';

interface TransferOverviewProps {
  model: TransferViewModel;
  isUpload: boolean;
  /** The last batch has just ended well. */
  isSuccess: boolean;
}

/** How fast one direction is, or what it waits for. */
export function TransferOverview({ model, isUpload, isSuccess }: TransferOverviewProps) {
  const isMember = (useUser().userInfo?.vipType ?? 0) > 0;
  const [label, description, isRunning] = isUpload
    ? [model.uploadOverviewLabel, model.uploadOverviewDesc, model.uploadHasRunningTasks]
    : [model.downloadOverviewLabel, model.downloadOverviewDesc, model.downloadHasRunningTasks];
  /** What was dropped has no rows yet. */
  const awaitsRows = isUpload && model.pendingUploadCount > 0 && model.tabCounts.upload === 0;
  const headline = awaitsRows ? translate('任务准备中') : label;
  return (
    <div className="transfer-overview">
      <span
        className={joinClasses('transfer-overview__wheel', isRunning && 'transfer-overview__wheel--turns')}
      >
        <TransferWheel member={isMember} />
      </span>
      <div>
        <div className="transfer-overview__label">{isSuccess ? translate('任务成功') : headline}</div>
        {description && <div className="transfer-overview__description">{description}</div>}
      </div>
    </div>
  );
}
