import { useEffect, useRef } from 'react';
import { useUser } from '../../foundation/account/useUser';
import { beaconPaySuccess } from '../../telemetry/usageBeacon';
import { hasPaid, type MembershipSnapshot, membershipSnapshotOf } from './membershipSnapshot';
import { SpacedAction } from './SpacedAction';

const spacing = 30_000;

/** Reads the account anew when the person comes back to the client, perhaps from buying a membership. */
export function useFocusRefresh(): void {
  const { userInfo, isRecalled, fetchUserInfo } = useUser();
  const { run } = fetchUserInfo;
  const snapshot = useRef<MembershipSnapshot>(undefined);

  useEffect(() => {
    const spaced = new SpacedAction(spacing, () => void run().catch(() => {}));
    const refresh = () => {
      if (document.visibilityState === 'visible') spaced.run();
    };
    window.addEventListener('focus', refresh);
    document.addEventListener('visibilitychange', refresh);
    return () => {
      window.removeEventListener('focus', refresh);
      document.removeEventListener('visibilitychange', refresh);
      spaced.cancel();
    };
  }, [run]);

  useEffect(() => {
    if (!userInfo || isRecalled) return;
    const now = membershipSnapshotOf(userInfo);
    if (snapshot.current && hasPaid(snapshot.current, now)) beaconPaySuccess();
    snapshot.current = now;
  }, [userInfo, isRecalled]);
}
