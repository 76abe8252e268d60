import { useService } from '../container/useService';
import { md5Hex } from '../crypto';
import { action, methods, useActions, useWithData } from '../network/useActions';
import { type AppState, useAppSelector } from '../store/appState';
import { type UserService, userServiceToken } from './UserService';

export const selectUserInfo = (state: AppState) => state.user.info;
export const selectSecondaryPwdVerified = (state: AppState) => state.user.secondaryPwdVerified;
/** The account is known, and its independent password given if it has one. */
export const selectIsUnlocked = ({ user }: AppState) =>
  user.info !== null && (!user.info.isPwdOpen || user.secondaryPwdVerified);

const normalSpace = { userStatus: 0, leftCleaningDays: 0, leftFrozenDays: 0 };

/** The account's information, and what a screen can do about it. */
export function useUser() {
  const service = useService(userServiceToken);
  const userInfo = useAppSelector(selectUserInfo);
  const isRecalled = useAppSelector(state => state.user.isRecalled);
  const status = useAppSelector(state => state.user.status);
  const errorMessage = useAppSelector(state => state.user.errorMessage);
  const actions = useActions(userActions, service);
  return useWithData(actions, {
    userInfo,
    isRecalled,
    rootDirKey: userInfo?.rootDirKey ?? null,
    mainDirKey: userInfo?.mainDirKey ?? null,
    status,
    errorMessage,
    isPwdOpen: userInfo?.isPwdOpen ?? false,
    spaceCleanInfo: userInfo?.spaceCleanInfo ?? normalSpace,
  });
}

const userActions = (service: UserService) => ({
  verifyPwd: action((password: string) => service.verifyPwd(md5Hex(password))),
  ...methods(service, ['fetchUserInfo', 'cloudConfigGet']),
  cloudConfigSet: action(({ key, value }: { key: string; value: string }) =>
    service.cloudConfigSet(key, value),
  ),
});
