import type { ReactNode } from 'react';
import { OpenProgressCell } from '../../fileList/controls/OpenProgressCell';
import { useNativeOpen } from './useNativeOpen';

/** Draws how far the file of this key is on its way into a local application, as long as it is. */
export function useOpenProgress() {
  const { openingFiles, cancelOpen } = useNativeOpen();
  return (key: string): ReactNode =>
    openingFiles[key] && (
      <OpenProgressCell openState={openingFiles[key]} onCancel={() => void cancelOpen(key)} />
    );
}
