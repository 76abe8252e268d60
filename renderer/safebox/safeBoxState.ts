import { useAppSelector } from '../foundation/store/appState';

export const useSafeBoxSetupStatus = () => useAppSelector(state => state.safeBox.setupStatus);
export const useSafeBoxUnlocked = () => useAppSelector(state => state.safeBox.safeToken !== null);
export const useSafeBoxItems = () => useAppSelector(state => state.safeBox.items);
export const useSafeBoxLoading = () => useAppSelector(state => state.safeBox.loading);
export const useSafeBoxCurrentDirKey = () => useAppSelector(state => state.safeBox.currentDirKey);
export const useSafeBoxFinished = () => useAppSelector(state => state.safeBox.finishFlag);
export const useSafeBoxDirKey = () => useAppSelector(state => state.safeBox.safeBoxDirKey);
export const useSafeBoxPdirKey = () => useAppSelector(state => state.safeBox.safeBoxPdirKey);
