import { channels } from '../../../bridge/channels';
import type { VdBridge } from '../../../bridge/page/vdBridge';
import type { PlatformStorage } from './PlatformAdapter';
import { attempt, createPageStorage, pageStoragePrefix } from './pageStorage';

type Ipc = Pick<VdBridge['ipc'], 'invokeSync' | 'send' | 'on'>;

/** The host's key/value store, which all pages share. What a page has read or written once, it reads from memory. */
export function createIpcStorage(ipc: Ipc): PlatformStorage {
  try {
    importLegacyEntries(ipc);
  } catch {
    return createPageStorage();
  }
  /** Without a value: the host holds nothing under that key. */
  const cache = new Map<string, string | undefined>();
  attempt(() => ipc.on(channels.storage.changed, ({ key }) => cache.delete(key)));

  return {
    getString(key) {
      if (cache.has(key)) return cache.get(key);
      return attempt(() => {
        const value = ipc.invokeSync(channels.storage.get, key) ?? undefined;
        cache.set(key, value);
        return value;
      });
    },
    setString(key, value) {
      cache.set(key, value);
      attempt(() => ipc.send(channels.storage.set, { key, value }));
    },
    removeKey(key) {
      cache.set(key, undefined);
      attempt(() => ipc.send(channels.storage.remove, key));
    },
  };
}

function importLegacyEntries(ipc: Ipc): void {
  const { origin } = location;
  if (ipc.invokeSync(channels.storage.legacyStatus, origin)) return;
  ipc.invokeSync(channels.storage.importLegacy, { origin, entries: legacyEntries() });
}

function legacyEntries(): [string, string][] {
  const entries = attempt(() => Object.entries(localStorage)) ?? [];
  return entries
    .filter(([key]) => key.startsWith(pageStoragePrefix))
    .map(([key, value]) => [key.slice(pageStoragePrefix.length), value]);
}
