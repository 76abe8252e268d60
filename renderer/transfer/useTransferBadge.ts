import { createSelector } from '@reduxjs/toolkit';
import { useAppSelector } from '../foundation/store/appState';
import { selectHasFailedTransfers, selectTotalActiveTransferCount } from './model/selectors';

const selectTransferBadge = createSelector(
  selectHasFailedTransfers,
  selectTotalActiveTransferCount,
  (hasFailedTasks, totalActiveCount) => ({ hasFailedTasks, totalActiveCount }),
);

/** What moves now, and whether something went wrong. */
export const useTransferBadge = () => useAppSelector(selectTransferBadge);
