import { useMemo, useState } from 'react';
import { useUser } from '../../../foundation/account/useUser';
import { selectTransfers } from '../../model/selectors';
import { useTransfersCalmly } from '../../useTransfersCalmly';
import { buildTransferViewModel } from './buildTransferViewModel';
import type { TransferViewModel } from './records';
import { TransferRows } from './TransferRows';
import { useTransferSpeedSampler } from './useTransferSpeedSampler';

/** All that the transfer page shows. `expandedIds` are the folders whose files are shown. */
export function useTransferViewModel(expandedIds: ReadonlySet<string>): TransferViewModel {
  const { uploads, downloads, offline, pendingUploadCount } = useTransfersCalmly(selectTransfers);
  const isVip = (useUser().userInfo?.vipType ?? 0) > 0;
  const sample = useTransferSpeedSampler(uploads, downloads, offline);
  const [rows] = useState(() => new TransferRows());
  return useMemo(
    () =>
      Object.assign(buildTransferViewModel(uploads, downloads, offline, sample, isVip, expandedIds, rows), {
        pendingUploadCount,
      }),
    [uploads, downloads, offline, sample, isVip, expandedIds, rows, pendingUploadCount],
  );
}
