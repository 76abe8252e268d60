import type { ReactNode } from 'react';
import { useAppSelector } from '../../foundation/store/appState';
import { selectAuthStatus } from '../../foundation/store/selectors';

/** Shows nothing to those who aren't signed in: the host is about to show them its sign-in window. */
export const AuthGuard = ({ children }: { children: ReactNode }) =>
  useAppSelector(selectAuthStatus) === 'authenticated' ? children : null;
