import { channels } from '../../bridge/channels';
import { isTransferListKey } from '../../common/storedTransfers';
import type { Shell, ShellPage } from '../../shell/types';
import type { BridgeRegistry } from '../bridge/registry';
import { createMainLogger } from '../log/logger';
import type { AppStorage } from './AppStorage';

const log = createMainLogger('app-storage');

const longestKey = 512;
/** A page asks for longer values when it needs them. */
const longestAtOnce = 32 * 1024;
/** The host's own entries; no page reads or writes them. */
const hostPrefix = 'native-download-target:';

const isValidKey = (key: unknown): key is string =>
  typeof key === 'string' && key.length > 0 && key.length <= longestKey && !key.startsWith(hostPrefix);

interface StorageHandlerNeeds {
  shell: Shell;
  registry: BridgeRegistry;
  appStorage: AppStorage;
  /** While the client quits, the transfer lists have their own way to the disk. */
  recovery: { ignoresWrite(page: ShellPage, key: string): boolean };
  /** Transfer lists name copies of edited files that must stay. */
  editStorage: { transferLists: { observeTransferListValue(key: string, value: string | undefined): void } };
}

/** Serves the key/value store that all pages share. A failure costs an entry, never the page. */
export function registerStorageHandlers(needs: StorageHandlerNeeds): void {
  const { shell, registry, appStorage, recovery } = needs;
  const { transferLists } = needs.editStorage;

  const attempt = <Answer>(action: string, otherwise: Answer, work: () => Answer): Answer => {
    try {
      return work();
    } catch (error) {
      log.warn(`[storage] ${action}`, error);
      return otherwise;
    }
  };
  /** Also of a change that found no room on the disk: the store answers with it all the same. */
  const tellOthers = (writer: ShellPage, key: string) => {
    for (const page of shell.app.pages()) {
      if (page !== writer) registry.push(page, channels.storage.changed, { key });
    }
  };

  registry.answerSync(channels.storage.get, (_page, key) => {
    if (!isValidKey(key)) return null;
    return attempt(`get 失败: ${key}`, null, () => {
      const value = appStorage.database?.get(key);
      transferLists.observeTransferListValue(key, value);
      return value ?? null;
    });
  });

  registry.answerSync(channels.storage.entries, () =>
    attempt('entries 失败', null, () => {
      const entries = appStorage.database?.overview(hostPrefix, longestAtOnce);
      return entries?.filter(([key]) => isValidKey(key) && !isTransferListKey(key)) ?? null;
    }),
  );

  registry.listen(channels.storage.set, (page, entry) => {
    const { key, value } = Object(entry);
    if (!isValidKey(key) || typeof value !== 'string' || recovery.ignoresWrite(page, key)) return;
    attempt(`set 失败: ${key}`, undefined, () => {
      transferLists.observeTransferListValue(key, value);
      appStorage.database?.set(key, value);
    });
    tellOthers(page, key);
  });

  registry.listen(channels.storage.remove, (page, key) => {
    if (!isValidKey(key) || recovery.ignoresWrite(page, key)) return;
    attempt(`remove 失败: ${key}`, undefined, () => appStorage.database?.remove(key));
    tellOthers(page, key);
  });

  registry.answerSync(channels.storage.isKept, (_page, beginning) =>
    attempt(
      'isKept 失败',
      true,
      () => !appStorage.database?.wouldLose(key => key.startsWith(String(beginning))),
    ),
  );

  registry.answerSync(channels.storage.legacyStatus, (_page, origin) =>
    attempt('legacyStatus 失败', true, () => {
      if (typeof origin !== 'string' || !appStorage.database) return true;
      return appStorage.database.isLegacyImported(origin);
    }),
  );

  registry.answerSync(channels.storage.importLegacy, (_page, legacy) =>
    attempt('importLegacy 失败', 0, () => {
      const { origin, entries } = Object(legacy);
      if (typeof origin !== 'string' || !appStorage.database) return 0;
      const valid = Array.isArray(entries) ? entries.filter(isEntry) : [];
      return appStorage.database.importLegacy(origin, valid);
    }),
  );
}

const isEntry = (entry: unknown): entry is [key: string, value: string] =>
  Array.isArray(entry) && entry.length === 2 && isValidKey(entry[0]) && typeof entry[1] === 'string';
