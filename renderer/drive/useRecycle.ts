import { useMemo } from 'react';
import { useService } from '../foundation/container/useService';
import { translate } from '../foundation/i18n/i18n';
import { useAsyncAction } from '../foundation/network/useAsyncAction';
import { useAppSelector } from '../foundation/store/appState';
import { showFeedbackToast } from '../kit/message/feedbackToast';
import type { RecycleItem } from './records';
import { type DiskRecycleService, diskRecycleServiceToken } from './services/DiskRecycleService';

/** So many go out in one request, and then there is nothing to count. */
const uncountedUpTo = 30;
const silent = { silent: true };

export const useRecycleItems = () => useAppSelector(state => state.diskRecycle.items);
export const useRecycleLoading = () => useAppSelector(state => state.diskRecycle.loading);
export const useRecycleFinished = () => useAppSelector(state => state.diskRecycle.finished);
export const useRecycleError = () => useAppSelector(state => state.diskRecycle.error);
export const useRecycleInitialized = () => useAppSelector(state => state.diskRecycle.initialized);

/** What a screen can do with the recycle bin. Each action is {state, run, runOrThrow}. */
export function useRecycle() {
  const service = useService(diskRecycleServiceToken);
  const calls = useMemo(() => recycleCalls(service), [service]);
  const loadList = useAsyncAction(calls.loadList, silent);
  const refresh = useAsyncAction(calls.refresh, silent);
  const loadMore = useAsyncAction(calls.loadMore, silent);
  const loadAll = useAsyncAction(calls.loadAll);
  const restore = useAsyncAction(calls.restore);
  const remove = useAsyncAction(calls.remove);
  const clearAll = useAsyncAction(calls.clearAll);
  const { follow } = service;
  return useMemo(
    () => ({ follow, loadList, refresh, loadMore, loadAll, restore, remove, clearAll }),
    [follow, loadList, refresh, loadMore, loadAll, restore, remove, clearAll],
  );
}

const recycleCalls = (service: DiskRecycleService) => ({
  loadList: () => service.loadRecycleList(),
  refresh: () => service.refreshRecycleList(),
  loadMore: () => service.loadMoreRecycleList(),
  loadAll: () => service.loadAllRecycleList(),
  restore: (items: RecycleItem[]) =>
    service.restoreItems(items, (done, total) => {
      if (total > uncountedUpTo)
        showFeedbackToast(translate('已还原 {{done}}/{{total}} 项', { done, total }));
    }),
  async remove(items: RecycleItem[]): Promise<true> {
    await service.removeItems(items, (done, total) => {
      if (total > uncountedUpTo)
        showFeedbackToast(translate('已清除 {{done}}/{{total}} 项', { done, total }));
    });
    return true;
  },
  async clearAll(): Promise<true> {
    await service.clearAllRecycle();
    return true;
  },
});
