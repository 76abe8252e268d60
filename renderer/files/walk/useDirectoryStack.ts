import { useMemo, useSyncExternalStore } from 'react';
import { DirectoryStack } from './DirectoryStack';

/** Outlives the screen: who leaves the files and returns finds the same folder. Another account has another root. */
const stack = new DirectoryStack();

export function useDirectoryStack() {
  const path = useSyncExternalStore(stack.follow, stack.getPath);
  return useMemo(() => {
    const { enter, jumpTo, replacePath, reset, restoreOrReset } = stack;
    return { path, current: path.at(-1), enter, jumpTo, replacePath, reset, restoreOrReset };
  }, [path]);
}
