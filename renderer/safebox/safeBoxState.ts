import { useAppSelector } from '../foundation/store/appState';

/** Return codes of the safe box's commands. */
export const safeBoxRetCodes = { notMember: 25700, vipExpired: 25701, notSetup: 25702, tokenExpired: 25707 };
/** How many items one command moves or deletes. */
export const safeBoxBatchSize = 10;
/** Operations on more items than this show their progress. */
export const safeBoxProgressThreshold = 10;

export const useSafeBoxSetupStatus = () => useAppSelector(state => state.safeBox.setupStatus);
export const useSafeBoxToken = () => useAppSelector(state => state.safeBox.safeToken);
export const useSafeBoxUnlocked = () => useSafeBoxToken() !== null;
export const useSafeBoxItems = () => useAppSelector(state => state.safeBox.items);
export const useSafeBoxLoading = () => useAppSelector(state => state.safeBox.loading);
export const useSafeBoxCurrentDirKey = () => useAppSelector(state => state.safeBox.currentDirKey);
export const useSafeBoxFinished = () => useAppSelector(state => state.safeBox.finishFlag);
export const useSafeBoxDirKey = () => useAppSelector(state => state.safeBox.safeBoxDirKey);
export const useSafeBoxPdirKey = () => useAppSelector(state => state.safeBox.safeBoxPdirKey);
