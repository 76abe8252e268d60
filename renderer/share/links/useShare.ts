import { useService } from '../../foundation/container/useService';
import { action, methods, useActions } from '../../foundation/network/useActions';
import { beaconShareManage } from '../../telemetry/usageBeacon';
import { type ShareService, shareServiceToken } from './ShareService';

/** The list shows what failed, also that there is no network. */
const shownInList = { skipNetworkCheck: true };

/** What a screen can do with share links. Each action is {state, run, runOrThrow}. */
export const useShare = () => useActions(shareActions, useService(shareServiceToken));

async function managed(what: 'cancel' | 'password', change: Promise<true>): Promise<true> {
  await change;
  beaconShareManage(what);
  return true;
}

const shareActions = (service: ShareService) => ({
  ...methods(service, ['loadShares', 'loadMore'], shownInList),
  ...methods(service, ['createShare', 'copyLink', 'openExternal']),
  refresh: action(() => service.invalidateAndReload(), shownInList),
  cancelShares: action((shareKeys: readonly string[]) => managed('cancel', service.cancelShares(shareKeys))),
  createSharePassword: action(({ shareKey, pwd }: { shareKey: string; pwd: string }) =>
    managed('password', service.createSharePassword(shareKey, pwd)),
  ),
  modifySharePassword: action(({ shareKey, newPwd }: { shareKey: string; newPwd: string }) =>
    managed('password', service.modifySharePassword(shareKey, newPwd)),
  ),
  cancelSharePassword: action((shareKey: string) =>
    managed('password', service.cancelSharePassword(shareKey)),
  ),
});
