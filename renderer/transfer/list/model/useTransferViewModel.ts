import { useMemo } from 'react';
import { useUser } from '../../../foundation/account/useUser';
import { useTransferLists } from '../useTransferLists';
import { buildTransferViewModel } from './buildTransferViewModel';
import type { TransferViewModel } from './records';

/** All that the transfer page shows, a few times a second. `expandedIds` are the folders whose files are shown. */
export function useTransferViewModel(expandedIds: ReadonlySet<string>): TransferViewModel {
  const { uploads, downloads, offline, pendingUploadCount } = useTransferLists();
  const isVip = (useUser().userInfo?.vipType ?? 0) > 0;
  const model = useMemo(
    () => buildTransferViewModel(uploads, downloads, offline, undefined, isVip, expandedIds),
    [uploads, downloads, offline, isVip, expandedIds],
  );
  return useMemo(() => ({ ...model, pendingUploadCount }), [model, pendingUploadCount]);
}
