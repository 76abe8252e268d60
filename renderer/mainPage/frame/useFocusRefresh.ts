import { useEffect, useRef } from 'react';
import { useUser } from '../../foundation/account/useUser';
import { beaconPaySuccess } from '../../telemetry/usageBeacon';
import { hasPaid, type MembershipSnapshot, membershipSnapshotOf } from './membershipSnapshot';

const spacing = 30_000;

/** Reads the account anew when the person comes back to the client, perhaps from buying a membership. */
export function useFocusRefresh(): void {
  const { userInfo, fetchUserInfo } = useUser();
  const { run } = fetchUserInfo;
  const last = useRef(0);
  const snapshot = useRef<MembershipSnapshot>(undefined);

  useEffect(() => {
    const refresh = () => {
      const now = Date.now();
      if (document.visibilityState !== 'visible' || now - last.current < spacing) return;
      last.current = now;
      run().catch(() => {});
    };
    window.addEventListener('focus', refresh);
    document.addEventListener('visibilitychange', refresh);
    return () => {
      window.removeEventListener('focus', refresh);
      document.removeEventListener('visibilitychange', refresh);
    };
  }, [run]);

  useEffect(() => {
    if (!userInfo) return;
    const now = membershipSnapshotOf(userInfo);
    if (snapshot.current && hasPaid(snapshot.current, now)) beaconPaySuccess();
    snapshot.current = now;
  }, [userInfo]);
}
