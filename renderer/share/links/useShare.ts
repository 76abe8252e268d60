import { useMemo } from 'react';
import { useService } from '../../foundation/container/useService';
import { useAsyncAction } from '../../foundation/network/useAsyncAction';
import { beaconShareManage } from '../../telemetry/usageBeacon';
import type { ShareCreateInput } from '../records';
import { type ShareService, shareServiceToken } from './ShareService';

/** The list shows what failed, also that there is no network. */
const shownInList = { trackState: false, skipNetworkCheck: true };

/** What a screen can do with share links. Each action is {state, run, runOrThrow}. */
export function useShare() {
  const service = useService(shareServiceToken);
  const calls = useMemo(() => shareCalls(service), [service]);
  return {
    loadShares: useAsyncAction(calls.loadShares, shownInList),
    loadMore: useAsyncAction(calls.loadMore, shownInList),
    refresh: useAsyncAction(calls.refresh, shownInList),
    createShare: useAsyncAction(calls.createShare),
    cancelShares: useAsyncAction(calls.cancelShares),
    createSharePassword: useAsyncAction(calls.createSharePassword),
    modifySharePassword: useAsyncAction(calls.modifySharePassword),
    cancelSharePassword: useAsyncAction(calls.cancelSharePassword),
    copyLink: useAsyncAction(calls.copyLink),
    openExternal: useAsyncAction(calls.openExternal),
  };
}

async function managed(what: 'cancel' | 'password', change: Promise<true>): Promise<true> {
  await change;
  beaconShareManage(what);
  return true;
}

const shareCalls = (service: ShareService) => ({
  loadShares: () => service.loadShares(),
  loadMore: () => service.loadMore(),
  refresh: () => service.invalidateAndReload(),
  createShare: (input: ShareCreateInput) => service.createShare(input),
  cancelShares: (shareKeys: readonly string[]) => managed('cancel', service.cancelShares(shareKeys)),
  createSharePassword: ({ shareKey, pwd }: { shareKey: string; pwd: string }) =>
    managed('password', service.createSharePassword(shareKey, pwd)),
  modifySharePassword: ({ shareKey, newPwd }: { shareKey: string; newPwd: string }) =>
    managed('password', service.modifySharePassword(shareKey, newPwd)),
  cancelSharePassword: (shareKey: string) => managed('password', service.cancelSharePassword(shareKey)),
  copyLink: (text: string) => service.copyLink(text),
  openExternal: (address: string) => service.openExternal(address),
});
