import type { Database, Statement } from 'better-sqlite3';
import { Refusal } from '../refusal';
import type { DriveNode } from './NodeTable';
import { checkName } from './nodeName';

/** For all that are in no other. It is always there. */
export const looseAlbum = { id: 0, name: '未分组' };

export interface Album {
  id: number;
  name: string;
  total: number;
  videos: number;
  cover: DriveNode | undefined;
}

interface Count {
  album: number;
  count: number;
}

const start = { place: Number.MIN_SAFE_INTEGER, key: '' };

/** The photos and videos of an account, each in one album. The newest come first everywhere. */
export class AlbumTable {
  private readonly names: Statement<[number], { id: number; name: string }>;
  private readonly totals: Statement<[number], Count>;
  private readonly videos: Statement<[number], Count>;
  private readonly chosen: Statement<[number, number], DriveNode>;
  private readonly page: Statement<[object], DriveNode>;
  private readonly skipping: Statement<[number, number, number], DriveNode>;
  private readonly moveOne: Statement<[object]>;

  constructor(private readonly db: Database) {
    const photos = 'FROM nodes WHERE uid = ? AND photo_place IS NOT NULL';
    this.names = db.prepare('SELECT id, name FROM albums WHERE uid = ? ORDER BY id');
    this.totals = db.prepare(`SELECT album, count(*) AS count ${photos} GROUP BY album`);
    this.videos = db.prepare(
      `SELECT album, count(*) AS count FROM nodes
       WHERE uid = ? AND is_dir = 0 AND binned_with IS NULL AND doc_type IS NULL
         AND ending IN (SELECT ending FROM photo_endings WHERE is_video)
       GROUP BY album`,
    );
    this.chosen = db.prepare(
      `SELECT nodes.* FROM album_covers AS cover JOIN nodes ON key = node AND nodes.album = cover.album
       WHERE cover.uid = ? AND cover.album = ? AND photo_place IS NOT NULL`,
    );
    this.page = db.prepare(
      `SELECT * FROM nodes
       WHERE uid = @uid AND album = @album AND photo_place IS NOT NULL AND (photo_place, key) > (@place, @key)
       ORDER BY photo_place, key LIMIT @count`,
    );
    this.skipping = db.prepare(`SELECT * ${photos} ORDER BY photo_place, key LIMIT ? OFFSET ?`);
    this.moveOne = db.prepare(
      `UPDATE nodes SET album = @to WHERE key = @key AND uid = @uid AND album = @from AND photo_place IS NOT NULL`,
    );
  }

  list(uid: number): Album[] {
    const countsOf = (counts: Count[]) => new Map(counts.map(({ album, count }) => [album, count]));
    const totals = countsOf(this.totals.all(uid));
    const videos = countsOf(this.videos.all(uid));
    return [looseAlbum, ...this.names.all(uid)].map(({ id, name }) => ({
      id,
      name,
      total: totals.get(id) ?? 0,
      videos: videos.get(id) ?? 0,
      cover: this.chosen.get(uid, id) ?? this.photosAfter(uid, id, start, 1)[0],
    }));
  }

  photosAfter(uid: number, album: number, after: { place: number; key: string }, count: number): DriveNode[] {
    this.check(uid, album);
    return this.page.all({ uid, album, ...after, count });
  }

  /** Of all albums. */
  photosFrom(uid: number, offset: number, count: number): DriveNode[] {
    return this.skipping.all(uid, count, offset);
  }

  add(uid: number, name: string): number {
    this.checkName(uid, name);
    return Number(
      this.db.prepare('INSERT INTO albums (uid, name) VALUES (?, ?)').run(uid, name).lastInsertRowid,
    );
  }

  rename(uid: number, album: number, name: string): void {
    this.checkOwn(uid, album);
    this.checkName(uid, name, album);
    this.db.prepare('UPDATE albums SET name = ? WHERE id = ?').run(name, album);
  }

  /** Its photos stay, also those in the recycle bin. */
  remove(uid: number, album: number): void {
    this.checkOwn(uid, album);
    this.db.transaction(() => {
      this.db
        .prepare('UPDATE nodes SET album = ? WHERE uid = ? AND album = ?')
        .run(looseAlbum.id, uid, album);
      this.db.prepare('DELETE FROM album_covers WHERE uid = ? AND album = ?').run(uid, album);
      this.db.prepare('DELETE FROM albums WHERE id = ?').run(album);
    })();
  }

  setCover(uid: number, album: number, key: string): void {
    const { changes } = this.db
      .prepare(
        `INSERT OR REPLACE INTO album_covers (uid, album, node)
         SELECT uid, album, key FROM nodes WHERE uid = ? AND album = ? AND key = ? AND photo_place IS NOT NULL`,
      )
      .run(uid, album, key);
    if (!changes) throw new Refusal(1020);
  }

  /** All or nothing. */
  move(uid: number, keys: string[], from: number, to: number): void {
    this.check(uid, to);
    this.db.transaction(() => {
      for (const key of keys) {
        if (!this.moveOne.run({ uid, key, from, to }).changes) throw new Refusal(1020);
      }
    })();
  }

  private check(uid: number, album: number): void {
    if (album !== looseAlbum.id) this.checkOwn(uid, album);
  }

  /** One that the user has made. */
  private checkOwn(uid: number, album: number): void {
    if (!this.names.all(uid).some(({ id }) => id === album)) throw new Refusal(1020);
  }

  private checkName(uid: number, name: string, own?: number): void {
    checkName(name);
    const taken = [looseAlbum, ...this.names.all(uid)].find(album => album.name === name);
    if (taken && taken.id !== own) throw new Refusal(1051);
  }
}
