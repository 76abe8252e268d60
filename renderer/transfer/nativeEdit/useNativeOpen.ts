import { useMemo } from 'react';
import { useService } from '../../foundation/container/useService';
import { useAppSelector } from '../../foundation/store/appState';
import { nativeOpenServiceToken } from './NativeOpenService';

/** The files that are being opened in local applications, and what screens do with them. */
export function useNativeOpen() {
  const service = useService(nativeOpenServiceToken);
  const openingFiles = useAppSelector(state => state.nativeOpen.openingFiles);
  return useMemo(
    () => ({
      openingFiles,
      cancelOpen: (fileId: string) => service.cancelOpen(fileId),
      openNatively: (...args: Parameters<typeof service.openNatively>) => service.openNatively(...args),
    }),
    [service, openingFiles],
  );
}
