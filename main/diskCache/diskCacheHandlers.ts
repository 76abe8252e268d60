import type { Channel } from '../../bridge/channel';
import { channels } from '../../bridge/channels';
import type { DirectoryUpdate } from '../../common/directoryCache';
import type { DiskItem } from '../../common/diskItem';
import type { ShellPage } from '../../shell/types';
import { list, record, text, texts } from '../bridge/checked';
import type { BridgeRegistry } from '../bridge/registry';
import { createMainLogger } from '../log/logger';
import type { DirectoryCache } from './DirectoryCache';
import type { DiskDatabase } from './DiskDatabase';

const log = createMainLogger('ipc:disk');

interface DiskCacheNeeds {
  registry: BridgeRegistry;
  directoryCache: DirectoryCache;
  accountSwitch: { pageMayUseDirectoryCache(page: ShellPage): boolean };
}

/**
 * Serves the listings of cloud folders. Pages live without them: when a page has no cache or a call fails, it gets the
 * operation's empty answer. A page that outlived its account has none.
 */
export function registerDiskCacheHandlers({ registry, directoryCache, accountSwitch }: DiskCacheNeeds): void {
  const { disk } = channels.cache;

  const databaseFor = (page: ShellPage) =>
    page.destroyed || !accountSwitch.pageMayUseDirectoryCache(page) ? null : directoryCache.database;

  const attempt = <Answer>(
    page: ShellPage,
    tag: string,
    empty: Answer,
    work: (db: DiskDatabase) => Answer,
  ) => {
    try {
      const database = databaseFor(page);
      return database ? work(database) : empty;
    } catch (error) {
      log.warn(`[${tag}]`, error);
      directoryCache.healAfter(error);
      return empty;
    }
  };

  const read = <Args extends unknown[], Answer>(
    channel: Channel<'sync', Args, Answer>,
    empty: Answer,
    work: (db: DiskDatabase, ...args: Args) => Answer,
  ) =>
    registry.answerSync(channel, (page, ...args) =>
      attempt(page, tagOf(channel), empty, db => work(db, ...args)),
    );

  const answer = <Args extends unknown[], Answer>(
    channel: Channel<'request', Args, Answer>,
    empty: Answer,
    work: (db: DiskDatabase, page: ShellPage, ...args: Args) => Answer,
  ) =>
    registry.handle(channel, (page, ...args) =>
      attempt(page, tagOf(channel), empty, db => work(db, page, ...args)),
    );

  read(disk.getItems, [], (db, dirKey) => db.getItems(text(dirKey)));
  read(disk.getItemsHead, null, (db, dirKey, wantThumbs) =>
    db.getItemsHead(text(dirKey), Boolean(wantThumbs)),
  );
  read(disk.upsertItems, undefined, (db, dirKey, items) => db.upsertItems(text(dirKey), itemsOf(items)));
  read(disk.deleteItems, undefined, (db, dirKey, keys) => db.deleteItems(text(dirKey), texts(keys)));
  read(disk.clearDir, undefined, (db, dirKey) => db.clearDir(text(dirKey)));

  answer(disk.upsertItemsAsync, undefined, (db, _page, args) => {
    const [dirKey, items] = list(args);
    db.upsertItems(text(dirKey), itemsOf(items));
  });
  answer(disk.deleteItemsAsync, undefined, (db, _page, args) => {
    const [dirKey, keys] = list(args);
    db.deleteItems(text(dirKey), texts(keys));
  });
  answer(disk.clearDirAsync, undefined, (db, _page, args) => db.clearDir(text(list(args)[0])));
  answer(disk.getItemsPageAsync, null, (db, _page, args) => {
    const [dirKey, cursor, count, revision, wantThumbs] = list(args);
    const wanted = revision == null ? undefined : Number(revision);
    return db.getItemsPage(text(dirKey), Number(cursor), Number(count), wanted, Boolean(wantThumbs));
  });
  answer(disk.getSubDirsAsync, [], (db, _page, dirKey) => db.getSubDirs(text(dirKey)));

  registry.handle(disk.getRevisionAsync, (page, dirKey) => databaseFor(page)?.getRevision(text(dirKey)));

  answer(disk.replaceItemsAsync, undefined, (db, page, request) => {
    const { action, dirKey, revision, token, items } = record(request);
    switch (action) {
      case 'begin':
        return db.beginSnapshot(text(dirKey), Number(revision), page.id);
      case 'append':
        return db.appendSnapshot(text(token), itemsOf(items), page.id);
      case 'publish':
        return db.publishSnapshot(text(token), page.id);
      case 'discard':
        return db.discardSnapshot(text(token), page.id);
      default:
        return undefined;
    }
  });
  answer(disk.applyUpdateAsync, undefined, (db, _page, args) => {
    const [dirKey, revision, update] = list(args);
    return db.applyUpdate(text(dirKey), Number(revision), updateOf(update));
  });

  registry.handle(channels.disk.searchLocal, (page, query) => {
    const { keyword, limit } = Object(query);
    if (!keyword) return [];
    try {
      return databaseFor(page)?.searchByName(text(keyword), Number(limit ?? 50)) ?? [];
    } catch (error) {
      log.error('[disk:searchLocal] error:', error);
      return [];
    }
  });
}

/** "cache.disk.getItemsPageAsync" is told in the log as "cache:disk:getItemsPage:async". */
const tagOf = (channel: string) => channel.replaceAll('.', ':').replace(/Async$/, ':async');

const itemsOf = (value: unknown) => list(value).map(record) as unknown as DiskItem[];

function updateOf(value: unknown): DirectoryUpdate {
  const { action, upserts, deletes } = record(value);
  if (action === 'clear') return { action };
  if (action !== 'delta') throw new Error(`Unknown update: ${action}`);
  return { action, upserts: itemsOf(upserts ?? []), deletes: texts(deletes ?? []) };
}
