import type { Database } from 'better-sqlite3';
import type { Channel } from '../../bridge/channel';
import { channels } from '../../bridge/channels';
import type { Fields } from '../../common/isRecord';
import { list, record, texts } from '../bridge/checked';
import type { BridgeRegistry } from '../bridge/registry';
import { createMainLogger } from '../log/logger';
import type { DirectoryCache } from './DirectoryCache';

const log = createMainLogger('ipc:cache');

interface PageCacheNeeds {
  registry: BridgeRegistry;
  directoryCache: DirectoryCache;
}

type Operation = Channel<'request', [args: unknown], unknown>;
type Columns = Record<string, (item: Fields) => unknown>;

const field = (name: string) => (item: Fields) => item[name] ?? null;
const json = (name: string) => (item: Fields) => JSON.stringify(item[name] ?? []);

const library: Columns = {
  view_key: field('viewKey'),
  file_id: field('fileId'),
  filename: field('filename'),
  size: field('size'),
  ctime: field('ctime'),
  mtime: field('mtime'),
  pdir_key: field('pdirKey'),
  signature: item => item.signature ?? '',
  thumb_url: field('thumbUrl'),
  singer: field('singer'),
  album: field('album'),
  take_time: field('takeTime'),
  valdren_docs_url: field('valdrenDocsUrl'),
};

const recycle: Columns = {
  key: field('key'),
  recycle_key: field('recycleKey'),
  name: field('name'),
  is_dir: item => (item.isDir ? 1 : 0),
  size: field('size'),
  delete_time: field('deleteTime'),
  expire_time: field('expireTime'),
  thumb_url: field('thumbUrl'),
  https_url: field('httpsUrl'),
  src_parent_key: field('srcParentKey'),
};

const share: Columns = {
  share_key: field('shareKey'),
  share_name: field('shareName'),
  short_url: field('shortUrl'),
  raw_url: field('rawUrl'),
  view_cnt: field('viewCnt'),
  down_cnt: field('downCnt'),
  create_time: field('createTime'),
  type: field('type'),
  file_count: field('fileCount'),
  dir_count: field('dirCount'),
  share_pwd: field('sharePwd'),
};

const shareDir: Columns = {
  dir_key: field('dirKey'),
  dir_name: field('dirName'),
  dir_ctime: field('dirCtime'),
  dir_mtime: field('dirMtime'),
  pdir_key: field('pdirKey'),
  owner_uin: field('ownerUin'),
  owner_nickname: field('ownerNickname'),
  recent_op_desc: field('recentOpDesc'),
  user_count: field('userCount'),
  members_json: json('members'),
};

const feedDays: Columns = {
  day_id: field('dayId'),
  day_server_version: field('dayServerVersion'),
  entries_json: json('entries'),
};

const metaColumns = ['domain', 'cache_key', 'updated_at', 'cursor_json', 'extra_json'];

/** Serves the small caches that pages may keep beside the folder listings, one table each. */
export function registerPageCacheHandlers({ registry, directoryCache }: PageCacheNeeds): void {
  const serve = (operation: Operation, empty: unknown, work: (db: Database, args: unknown) => unknown) =>
    registry.handle(operation, (_page, args) => {
      try {
        const db = directoryCache.database?.getRawDb();
        return db ? work(db, args) : empty;
      } catch (error) {
        log.warn(`[${operation.replaceAll('.', ':')}]`, error);
        directoryCache.healAfter(error);
        return empty;
      }
    });
  const { cache } = channels;

  for (const { store, table, columns } of [
    { store: cache.recycle, table: 'recycle_items', columns: recycle },
    { store: cache.share, table: 'share_items', columns: share },
    { store: cache.shareDir, table: 'share_dir_items', columns: shareDir },
  ]) {
    serve(store.getItems, [], db => db.prepare(`SELECT * FROM ${table}`).all());
    serve(store.upsertItems, undefined, (db, items) => write(db, table, columns, list(items).map(record)));
    serve(store.clear, undefined, db => clear(db, table));
  }
  for (const { operation, table, key } of [
    { operation: cache.recycle.deleteItems, table: 'recycle_items', key: 'key' },
    { operation: cache.share.deleteItems, table: 'share_items', key: 'share_key' },
  ]) {
    serve(operation, undefined, (db, keys) => {
      // One bound value for any number of keys.
      const chosen = JSON.stringify(texts(keys));
      db.prepare(`DELETE FROM ${table} WHERE ${key} IN (SELECT value FROM json_each(?))`).run(chosen);
    });
  }

  serve(cache.library.getItems, [], (db, viewKey) =>
    db.prepare('SELECT * FROM library_items WHERE view_key = ?').all(viewKey),
  );
  serve(cache.library.upsertItems, undefined, (db, args) => {
    const [viewKey, items] = list(args);
    const rows = list(items).map(item => ({ ...record(item), viewKey }));
    write(db, 'library_items', library, rows);
  });
  serve(cache.library.clearView, undefined, (db, viewKey) => {
    db.prepare('DELETE FROM library_items WHERE view_key = ?').run(viewKey);
  });

  serve(cache.feed.getDays, null, db => {
    const rows = db.prepare<[], Fields>('SELECT * FROM feed_days').all();
    if (!rows.length) return null;
    const days = rows.map(({ day_id, day_server_version, entries_json }) => ({
      dayId: day_id,
      dayServerVersion: day_server_version,
      entries: JSON.parse(String(entries_json)),
    }));
    return { days, serverVersion: '', finished: false };
  });
  serve(cache.feed.saveDays, undefined, (db, days) =>
    db.transaction(() => {
      clear(db, 'feed_days');
      write(db, 'feed_days', feedDays, list(days).map(record));
    })(),
  );
  serve(cache.feed.clear, undefined, db => clear(db, 'feed_days'));

  const oneOf = 'FROM cache_meta WHERE domain = ? AND cache_key = ?';
  serve(cache.meta.get, null, (db, args) => db.prepare(`SELECT * ${oneOf}`).get(...list(args)) ?? null);
  serve(cache.meta.set, undefined, (db, args) => {
    const values = list(args);
    db.prepare(insertInto('cache_meta', metaColumns)).run(
      metaColumns.map((_column, at) => values[at] ?? null),
    );
  });
  serve(cache.meta.delete, undefined, (db, args) => {
    db.prepare(`DELETE ${oneOf}`).run(...list(args));
  });
}

const insertInto = (table: string, columns: string[]) =>
  `INSERT OR REPLACE INTO ${table} (${columns}) VALUES (${columns.map(() => '?')})`;

function write(db: Database, table: string, columns: Columns, items: Fields[]): void {
  const insert = db.prepare(insertInto(table, Object.keys(columns)));
  const valuesOf = Object.values(columns);
  db.transaction(() => {
    for (const item of items) insert.run(valuesOf.map(value => value(item)));
  })();
}

function clear(db: Database, table: string): void {
  db.prepare(`DELETE FROM ${table}`).run();
}
