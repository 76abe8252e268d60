import { type ReactNode, useEffect, useRef } from 'react';
import { Navigate, useLocation } from 'react-router';
import { hadIndependentPassword } from '../../foundation/account/accountMemory';
import { useUserScopedStorage } from '../../foundation/account/UserScopedStorage';
import { selectIsUnlocked, useUser } from '../../foundation/account/useUser';
import { useRetries } from '../../foundation/network/useRetries';
import { useAppSelector } from '../../foundation/store/appState';
import { StartupPlaceholder } from '../../kit';
import { sanitizeReturnTo } from './sanitizeReturnTo';
import { UnverifiedCard } from './UnverifiedCard';

/**
 * Asks for the account's independent password, when it has one. While the service can't be asked, only an account
 * that is known to have one has to wait.
 */
export function SecondaryPasswordGuard({ children }: { children: ReactNode }) {
  const { userInfo, isRecalled, status, fetchUserInfo } = useUser();
  const isUnlocked = useAppSelector(selectIsUnlocked);
  const isStrict = hadIndependentPassword(useUserScopedStorage());
  const { pathname, search, hash } = useLocation();
  // Later attempts of the session must not take away the page that the first failure has let through.
  const hasAnswer = useRef(false);
  hasAnswer.current ||= Boolean(userInfo) || status === 'rejected';

  const { run } = fetchUserInfo;
  const isUnasked = !userInfo && status === 'idle';
  useEffect(() => {
    if (isUnasked) run().catch(() => {});
  }, [isUnasked, run]);

  const retry = () => void run({ trial: true }).catch(() => {});
  // Nobody can upload or choose a folder before the account is known, and what the last quit has interrupted waits for
  // the service's answer.
  const isAnswered = userInfo && !isRecalled;
  useRetries(isAnswered ? 'done' : status === 'rejected' ? 'failed' : 'other', retry);

  if (!hasAnswer.current) return <StartupPlaceholder />;
  if (!userInfo) {
    return isStrict ? <UnverifiedCard busy={status === 'loading'} onRetry={retry} /> : children;
  }
  if (isUnlocked) return children;
  const returnTo = encodeURIComponent(sanitizeReturnTo(pathname + search + hash));
  return <Navigate replace to={isStrict ? `/verify-pwd?returnTo=${returnTo}` : '/verify-pwd'} />;
}
