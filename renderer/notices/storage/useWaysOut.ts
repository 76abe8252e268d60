import { useMemo } from 'react';
import '../../../bridge/page/globals';
import { useOpenAddress } from '../../kit/message/useOpenAddress';
import { beaconVipPayPage } from '../../telemetry/usageBeacon';

/** The pages that help an account without room. They know the notice that has led there. */
export function useWaysOut() {
  const { signedIn, inBrowser } = useOpenAddress();
  return useMemo(() => {
    const open = (path: string) => void signedIn(vdBuild.siteAddress + path);
    const buy = (path: string) => {
      beaconVipPayPage();
      open(path);
    };
    return {
      buySpace: (aid: string) => buy(`/vip/capacity?aid=${aid}`),
      becomeMember: (aid: string) => buy(`/vip/privilege?isShowWebpayBox=1&aid=${aid}`),
      cleanUp: () => open('/disk/cleardir'),
      unfreeze: () => buy('/unfreeze?aid=space_frozen'),
      showRules: () => void inBrowser(vdBuild.storageRulesAddress),
    };
  }, [signedIn, inBrowser]);
}
