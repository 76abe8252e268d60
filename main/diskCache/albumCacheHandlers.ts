import type { Database } from 'better-sqlite3';
import { channels } from '../../bridge/channels';
import { list } from '../bridge/checked';
import type { BridgeRegistry } from '../bridge/registry';
import { createMainLogger } from '../log/logger';
import { deleteAlbumSnapshot, readAlbumSnapshot, writeAlbumSnapshot } from './albumSnapshots';
import type { DirectoryCache } from './DirectoryCache';

const log = createMainLogger('ipc:album');

interface AlbumCacheNeeds {
  registry: BridgeRegistry;
  directoryCache: DirectoryCache;
}

/** Serves what the album pages last showed. It is kept by account, so a change of the account leaves it alone. */
export function registerAlbumCacheHandlers({ registry, directoryCache }: AlbumCacheNeeds): void {
  const attempt = <Answer>(name: string, empty: Answer, work: (db: Database) => Answer) => {
    try {
      const db = directoryCache.database?.getRawDb();
      return db ? work(db) : empty;
    } catch (error) {
      log.warn(`[cache:album:${name}]`, error);
      directoryCache.healAfter(error);
      return empty;
    }
  };
  const { album } = channels.cache;

  registry.answerSync(album.getSnapshot, (_page, uid, scope) =>
    attempt('getSnapshot', null, db => readAlbumSnapshot(db, uid, scope)),
  );
  registry.handle(album.saveSnapshotAsync, (_page, args) =>
    attempt('saveSnapshot:async', undefined, db => {
      const [uid, scope, payload] = list(args) as typeof args;
      writeAlbumSnapshot(db, uid, scope, payload);
    }),
  );
  registry.handle(album.deleteSnapshotAsync, (_page, args) =>
    attempt('deleteSnapshot:async', undefined, db => {
      const [uid, scope] = list(args) as typeof args;
      deleteAlbumSnapshot(db, uid, scope);
    }),
  );
}
