import { createSelector } from '@reduxjs/toolkit';
import { selectHasFailedTransfers, selectTotalActiveTransferCount } from './model/selectors';
import { useTransfersCalmly } from './useTransfersCalmly';

const selectTransferBadge = createSelector(
  selectHasFailedTransfers,
  selectTotalActiveTransferCount,
  (hasFailedTasks, totalActiveCount) => ({ hasFailedTasks, totalActiveCount }),
);

/** What moves now, and whether something went wrong. */
export const useTransferBadge = () => useTransfersCalmly(selectTransferBadge);
