import { channels } from '../../../bridge/channels';
import type { VdBridge } from '../../../bridge/page/vdBridge';
import { isTransferListKey } from '../../../common/storedTransfers';
import type { PlatformStorage } from './PlatformAdapter';
import { attempt, createPageStorage, pageStoragePrefix } from './pageStorage';

type Ipc = Pick<VdBridge['ipc'], 'invokeSync' | 'send' | 'on'>;

/**
 * The host's key/value store, which all pages share. A page gets the short entries at once, since each question makes
 * it stand still, and reads from memory what it has read or written once.
 */
export function createIpcStorage(ipc: Ipc): PlatformStorage {
  try {
    importLegacyEntries(ipc);
  } catch {
    return createPageStorage();
  }
  /** Without a value: the host holds nothing under that key. */
  const cache = new Map<string, string | undefined>();
  /** Long, or changed by another page. */
  const unread = new Set<string>();
  const markUnread = (key: string) => {
    cache.delete(key);
    unread.add(key);
  };
  attempt(() => ipc.on(channels.storage.changed, ({ key }) => markUnread(key)));
  const entries = attempt(() => ipc.invokeSync(channels.storage.entries));
  for (const [key, value] of entries ?? []) {
    if (value === null) markUnread(key);
    else cache.set(key, value);
  }
  const isKnown = (key: string) => cache.has(key) || (entries && !unread.has(key) && !isTransferListKey(key));

  return {
    getString(key) {
      if (isKnown(key)) return cache.get(key);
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
    isKept: beginning => attempt(() => ipc.invokeSync(channels.storage.isKept, beginning)) ?? true,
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
