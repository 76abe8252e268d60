import { useService } from '../foundation/container/useService';
import { translate } from '../foundation/i18n/i18n';
import { action, useActions } from '../foundation/network/useActions';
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
export const useRecycle = () => useActions(recycleActions, useService(diskRecycleServiceToken));

const recycleActions = (service: DiskRecycleService) => ({
  follow: service.follow,
  loadList: action(() => service.loadRecycleList(), silent),
  refreshInBackground: () => void service.refreshListInBackground(),
  refresh: action(() => service.refreshRecycleList(), silent),
  loadMore: action(() => service.loadMoreRecycleList(), silent),
  loadAll: action(() => service.loadAllRecycleList()),
  restore: action((items: RecycleItem[]) =>
    service.restoreItems(items, (done, total) => {
      if (total > uncountedUpTo)
        showFeedbackToast(translate('已还原 {{done}}/{{total}} 项', { done, total }));
    }),
  ),
  remove: action(async (items: RecycleItem[]): Promise<true> => {
    await service.removeItems(items, (done, total) => {
      if (total > uncountedUpTo)
        showFeedbackToast(translate('已清除 {{done}}/{{total}} 项', { done, total }));
    });
    return true;
  }),
  clearAll: action(async (): Promise<true> => {
    await service.clearAllRecycle();
    return true;
  }),
});
