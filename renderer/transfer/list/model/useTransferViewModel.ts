import { useMemo, useState } from 'react';
import { useUser } from '../../../foundation/account/useUser';
import { buildTransferViewModel } from './buildTransferViewModel';
import type { TransferViewModel } from './records';
import { TransferRows } from './TransferRows';
import { useTransferLists } from './useTransferLists';
import { useTransferSpeedSampler } from './useTransferSpeedSampler';

/** All that the transfer page shows. `expandedIds` are the folders whose files are shown. */
export function useTransferViewModel(expandedIds: ReadonlySet<string>): TransferViewModel {
  const { uploads, downloads, offline, pendingUploadCount } = useTransferLists();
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
