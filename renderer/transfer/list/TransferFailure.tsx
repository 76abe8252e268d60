import { isGoneCode } from '../../drive/api/isGone';
import { translate } from '../../foundation/i18n/i18n';
import { EllipsisText, TextLink, Tooltip } from '../../kit';
import { isNewChoice } from '../upload/Replacements';
import { isStorageFullError } from './model/isStorageFullError';
import type { TransferRowModel } from './model/records';
import './TransferFailure.css';

interface TransferFailureProps {
  row: TransferRowModel;
  /** Of the cloud, in bytes. The latter is 0 while unknown. */
  usedSpace: number;
  totalSpace: number;
  onBuy: () => void;
}

/** Why the task has failed, or where to get more space when it needs that. */
export function TransferFailure({ row, usedSpace, totalSpace, onBuy }: TransferFailureProps) {
  const { errorTip: reason, raw } = row;
  // It may be this machine's disk that is full, or the account of a group's owner. Space for this one helps neither.
  const needsSpace =
    totalSpace > 0 ? usedSpace + raw.totalBytes >= totalSpace : isStorageFullError(raw.errorCode);
  const hasLostTarget = isGoneCode(raw.errorCode) || raw.errorReason === 'native_edit_target_changed';
  // Where its target is gone, no space in the world helps. Nor may it hide what another try would replace.
  if (!needsSpace || hasLostTarget || isNewChoice(raw))
    return reason ? <EllipsisText isLong className="transfer-failure" text={reason} /> : null;
  return (
    <span className="transfer-failure">
      <Tooltip text={reason}>
        <span>{translate('存储空间不足')}</span>
      </Tooltip>{' '}
      <TextLink tabIndex={-1} onClick={onBuy}>
        {translate('购买容量')}
      </TextLink>
    </span>
  );
}
