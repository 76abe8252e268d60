import { useMemo } from 'react';
import { useService } from '../../foundation/container/useService';
import { useAppSelector } from '../../foundation/store/appState';
import { nativeOpenServiceToken } from './NativeOpenService';

/** The files that are being opened in local applications. */
export function useNativeOpen() {
  const service = useService(nativeOpenServiceToken);
  const openingFiles = useAppSelector(state => state.nativeOpen.openingFiles);
  return useMemo(
    () => ({
      openingFiles,
      cancelOpen: (fileId: string) => service.cancelOpen(fileId),
    }),
    [service, openingFiles],
  );
}
