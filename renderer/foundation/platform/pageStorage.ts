import type { PlatformStorage } from './PlatformAdapter';

/** Before the host had a store, pages kept their entries under it. */
export const pageStoragePrefix = 'harbel:';

/** The page's own storage, for a page without a host: in the browser, or in memory where the browser refuses. */
export function createPageStorage(): PlatformStorage {
  const local = findWorkingStorage();
  if (!local) {
    const entries = new Map<string, string>();
    return {
      getString: key => entries.get(key),
      setString: (key, value) => void entries.set(key, value),
      removeKey: key => void entries.delete(key),
    };
  }
  return {
    getString: key => attempt(() => local.getItem(pageStoragePrefix + key)) ?? undefined,
    setString: (key, value) => attempt(() => local.setItem(pageStoragePrefix + key, value)),
    removeKey: key => attempt(() => local.removeItem(pageStoragePrefix + key)),
  };
}

function findWorkingStorage(): Storage | undefined {
  const probe = '__harbel_storage_probe__';
  return attempt(() => {
    localStorage.setItem(probe, '1');
    localStorage.removeItem(probe);
    return localStorage;
  });
}

/** For storage, which may fail without anybody having to know. */
export function attempt<T>(action: () => T): T | undefined {
  try {
    return action();
  } catch {
    return undefined;
  }
}
