import type { Database, Statement } from 'better-sqlite3';
import type { Clock } from '../Clock';
import { newKey } from './secrets';
import { holds, patternOf } from './textSearch';

/** A folder or a file. */
export interface DriveNode {
  key: string;
  uid: number;
  parent: string;
  name: string;
  is_dir: 0 | 1;
  /** Files only, and no online documents that are still empty. */
  sha: string | null;
  /** Online documents only. */
  doc_type: string | null;
  created: number;
  modified: number;
  /** Of a folder: all files below it. The counts are of everything below, but for the direct sub-folders. */
  size: number;
  file_count: number;
  dir_count: number;
  sub_dir_count: number;
  change: number;
  left_change: number;
  /** When it was put into its folder by this name, or got this content. */
  arrived: number;
  binned_with: string | null;
  place: number;
  /** Goes up with each new content. */
  version: number;
  /** When it became a favourite. */
  starred: number | null;
  /** The link through which others send files into the folder. */
  inbox: string | null;
  /** The key of the share group's folder in which the node lies. That folder has its own key here, and no parent. */
  share_group: string | null;
  /** In a share group: who has put it there. */
  added_by: number | null;
  in_safe_box: 0 | 1;
  /** The rest is for photos and videos. */
  album: number;
  /** 0 if nobody knows, null until somebody has looked. */
  taken: number | null;
  /** In the photo library; null outside it. */
  photo_place: number | null;
}

export interface NewNode {
  uid: number;
  parent: string;
  name: string;
  is_dir: 0 | 1;
  sha?: string;
  doc_type?: string;
  size?: number;
  created: number;
  modified: number;
  share_group?: string | null;
  added_by?: number | null;
  in_safe_box?: 0 | 1;
  taken?: number | null;
}

/** What a folder gains or loses. */
export interface Totals {
  size: number;
  files: number;
  dirs: number;
  subDirs: number;
}

export const totalsOf = (node: DriveNode): Totals =>
  node.is_dir
    ? { size: node.size, files: node.file_count, dirs: node.dir_count + 1, subDirs: 1 }
    : { size: node.size, files: 1, dirs: 0, subDirs: 0 };

/** The nodes of all accounts, and the account's recycle bin, whose entries are nodes as well. */
export class NodeTable {
  private readonly one: Statement<[string], DriveNode>;
  private readonly size: Statement<[string], number>;
  private readonly named: Statement<[string, string], DriveNode>;
  private readonly page: Statement<[string, number, string, number], DriveNode>;
  private readonly skipping: Statement<[string, number, number], DriveNode>;
  private readonly changed: Statement<[string, number, number], DriveNode>;
  private readonly content: Statement<[object], 0 | 1 | null>;
  private readonly below: Statement<[string], string>;
  private readonly arrival: Statement<[string], number>;
  private readonly insert: Statement<[object]>;
  private readonly grow: Statement<[object]>;

  constructor(
    private readonly db: Database,
    private readonly clock: Clock,
  ) {
    const children = 'FROM nodes WHERE binned_with IS NULL AND parent = ?';
    this.one = db.prepare('SELECT * FROM nodes WHERE key = ?');
    this.size = db.prepare<[string], number>('SELECT size FROM nodes WHERE key = ?').pluck();
    this.named = db.prepare(`SELECT * ${children} AND name = ?`);
    this.page = db.prepare(`SELECT * ${children} AND (place, key) > (?, ?) ORDER BY place, key LIMIT ?`);
    this.skipping = db.prepare(`SELECT * ${children} ORDER BY place, key LIMIT ? OFFSET ?`);
    this.changed = db.prepare(`SELECT * ${children} AND change > ? ORDER BY change LIMIT ?`);
    this.content = db
      .prepare<[object], 0 | 1 | null>(
        `SELECT min(in_safe_box) FROM (
           SELECT in_safe_box FROM nodes WHERE sha = @sha AND uid = @uid AND size = @size
           UNION ALL
           SELECT 0 FROM nodes JOIN group_members USING (share_group)
           WHERE sha = @sha AND group_members.uid = @uid AND size = @size
         )`,
      )
      .pluck();
    this.below = db
      .prepare<[string], string>(
        `WITH RECURSIVE below (key) AS (
           VALUES (?) UNION ALL
           SELECT nodes.key FROM below CROSS JOIN nodes ON parent = below.key AND binned_with IS NULL
         ) SELECT key FROM below`,
      )
      .pluck();
    this.arrival = db
      .prepare<[string], number>(
        `WITH RECURSIVE above (key, parent, arrived) AS (
           SELECT key, parent, arrived FROM nodes WHERE key = ?
           UNION ALL SELECT nodes.key, nodes.parent, nodes.arrived FROM nodes JOIN above ON nodes.key = above.parent
         ) SELECT max(arrived) FROM above`,
      )
      .pluck();
    this.insert = db.prepare(
      `INSERT INTO nodes (key, uid, parent, name, is_dir, sha, doc_type, size, created, modified, taken, change,
         share_group, added_by, in_safe_box, arrived)
       VALUES (@key, @uid, @parent, @name, @is_dir, @sha, @doc_type, @size, @created, @modified, @taken, @change,
         @share_group, @added_by, @in_safe_box, @arrived)`,
    );
    this.grow = db.prepare(
      `WITH RECURSIVE above (folder) AS (
         VALUES (@folder) UNION ALL SELECT parent FROM above JOIN nodes ON key = folder
       )
       UPDATE nodes SET size = size + @size, file_count = file_count + @files, dir_count = dir_count + @dirs,
         sub_dir_count = sub_dir_count + iif(key = @folder, @subDirs, 0), change = @change
       WHERE key IN above`,
    );
  }

  /** Also what lies in the bin. */
  get(key: string): DriveNode | undefined {
    return this.one.get(key);
  }

  /** 0 when there is no such node. */
  sizeOf(key: string): number {
    return this.size.get(key) ?? 0;
  }

  /** Since when it lies where it does with this content: it may have come with a folder. */
  arrivalOf(key: string): number {
    return this.arrival.get(key)!;
  }

  childNamed(parent: string, name: string): DriveNode | undefined {
    return this.named.get(parent, name);
  }

  children(parent: string): DriveNode[] {
    return this.skipping.all(parent, -1, 0);
  }

  /** Everything below the folder that has the text in its name, in any case; what came last is first. */
  search(
    folder: string,
    text: string,
    { after = Number.MAX_SAFE_INTEGER, count }: { after?: number; count: number },
  ): { nodes: (DriveNode & { number: number })[]; total: number } {
    const found = this.db
      .prepare<object, DriveNode & { number: number; total: number }>(
        `WITH RECURSIVE
           folders (folder) AS (
             VALUES (@folder) UNION ALL
             SELECT key FROM folders CROSS JOIN nodes INDEXED BY nodes_by_place
             WHERE binned_with IS NULL AND parent = folder AND place <= 0
           ),
           found AS MATERIALIZED (
             SELECT nodes.rowid AS number FROM folders CROSS JOIN nodes INDEXED BY nodes_by_name
             WHERE binned_with IS NULL AND parent = folder AND ${holds('name', text)}
           )
         SELECT *, rowid AS number, (SELECT count(*) FROM found) AS total FROM nodes
         WHERE rowid IN (SELECT number FROM found WHERE number < @after ORDER BY number DESC LIMIT @count)
         ORDER BY rowid DESC`,
      )
      .all({ folder, pattern: patternOf(text), after, count });
    return { nodes: found, total: found[0]?.total ?? 0 };
  }

  countFiles(parent: string): number {
    const count = this.db.prepare(
      'SELECT count(*) FROM nodes WHERE binned_with IS NULL AND parent = ? AND place > 0',
    );
    return count.pluck().get(parent) as number;
  }

  /** In the order of listings, after the given place. */
  childrenAfter(parent: string, after: { place: number; key: string }, count: number): DriveNode[] {
    return this.page.all(parent, after.place, after.key, count);
  }

  childrenFrom(parent: string, start: number, count: number): DriveNode[] {
    return this.skipping.all(parent, count, start);
  }

  childrenChangedSince(parent: string, change: number, count = -1): DriveNode[] {
    return this.changed.all(parent, change, count);
  }

  /** The folders above it count it only after {@link addTotals}. */
  add(node: NewNode, change: number, key = newKey()): string {
    this.insert.run({
      sha: null,
      doc_type: null,
      size: 0,
      taken: null,
      share_group: null,
      added_by: null,
      in_safe_box: 0,
      arrived: this.clock.now(),
      ...node,
      key,
      change,
    });
    return key;
  }

  /** For the folder and all above it. */
  addTotals(folder: string, totals: Totals, change: number): void {
    this.grow.run({ folder, ...totals, change });
  }

  removeTotals(folder: string, { size, files, dirs, subDirs }: Totals, change: number): void {
    this.addTotals(folder, { size: -size, files: -files, dirs: -dirs, subDirs: -subDirs }, change);
    this.db.prepare('UPDATE nodes SET left_change = ? WHERE key = ?').run(change, folder);
  }

  place(key: string, parent: string, name: string, change: number): void {
    this.db
      .prepare('UPDATE nodes SET parent = ?, name = ?, change = ?, arrived = ? WHERE key = ?')
      .run(parent, name, change, this.clock.now(), key);
  }

  setContent(key: string, content: { sha: string; size: number; modified: number }, change: number): void {
    this.db
      .prepare(
        `UPDATE nodes SET sha = @sha, size = @size, modified = @modified, taken = NULL, change = @change,
           arrived = @now, version = version + 1
         WHERE key = @key`,
      )
      .run({ key, change, now: this.clock.now(), ...content });
  }

  setInbox(key: string, inbox: string | null, change: number): void {
    this.db.prepare('UPDATE nodes SET inbox = ?, change = ? WHERE key = ?').run(inbox, change, key);
  }

  setSize(key: string, size: number): void {
    this.db.prepare('UPDATE nodes SET size = ? WHERE key = ?').run(size, key);
  }

  /** Copies everything below one folder into another, in one go however much it is. */
  copyBelow(from: string, to: DriveNode, change: number): void {
    this.db.exec('CREATE TEMP TABLE copies (old TEXT PRIMARY KEY, new TEXT NOT NULL)');
    this.db.prepare('INSERT INTO copies VALUES (?, ?)').run(from, to.key);
    this.db
      .prepare(
        `WITH RECURSIVE below (key) AS (
           SELECT key FROM nodes WHERE parent = ? AND binned_with IS NULL
           UNION ALL SELECT nodes.key FROM nodes JOIN below ON parent = below.key WHERE binned_with IS NULL
         ) INSERT INTO copies SELECT key, lower(hex(randomblob(16))) FROM below`,
      )
      .run(from);
    this.db
      .prepare(
        `INSERT INTO nodes (key, uid, parent, name, is_dir, sha, doc_type, created, modified, taken, size,
           file_count, dir_count, sub_dir_count, change, share_group, added_by, arrived)
         SELECT copy.new, @uid, above.new, name, is_dir, sha, doc_type, created, modified, taken, size,
           file_count, dir_count, sub_dir_count, @change, @share_group, @added_by, @now
         FROM copies AS copy JOIN nodes ON key = copy.old JOIN copies AS above ON above.old = parent
         WHERE key <> @from`,
      )
      .run({
        from,
        change,
        now: this.clock.now(),
        uid: to.uid,
        share_group: to.share_group,
        added_by: to.added_by,
      });
    this.db.exec('DROP TABLE copies');
  }

  /** The contents that any node has, those in the bin included. */
  contents(): Set<string> {
    const rows = this.db.prepare('SELECT DISTINCT sha FROM nodes WHERE sha IS NOT NULL').pluck().all();
    return new Set(rows as string[]);
  }

  /** Where the account has a file of this content: in its folders, its bin or its share groups, or else in its safe box. */
  placeOfContent(
    uid: number,
    { sha, size }: { sha: string; size: number },
  ): 'drive' | 'safe box' | undefined {
    const inSafeBox = this.content.get({ sha, uid, size });
    return inSafeBox === 0 ? 'drive' : inSafeBox ? 'safe box' : undefined;
  }

  /** Of the node itself and of all below it. */
  keysBelow(key: string): string[] {
    return this.below.all(key);
  }

  setInSafeBox(keys: readonly string[], isIn: 0 | 1): void {
    this.db
      .prepare('UPDATE nodes SET in_safe_box = ? WHERE key IN (SELECT value FROM json_each(?))')
      .run(isIn, JSON.stringify(keys));
  }

  /** Takes the node and all below it out of the listings. */
  putInBin(key: string): void {
    this.db
      .prepare(
        `WITH RECURSIVE gone (key) AS (
           VALUES (?) UNION ALL
           SELECT nodes.key FROM nodes JOIN gone ON parent = gone.key WHERE binned_with IS NULL
         ) UPDATE nodes SET binned_with = ? WHERE key IN gone`,
      )
      .run(key, key);
  }

  takeFromBin(key: string): void {
    this.db.prepare('UPDATE nodes SET binned_with = NULL WHERE binned_with = ?').run(key);
  }

  /** The node and all below it, for good. */
  drop(key: string): void {
    this.putInBin(key);
    this.dropFromBin(key);
  }

  /** The node and what went into the bin with it. */
  dropFromBin(key: string): void {
    this.db.prepare('DELETE FROM nodes WHERE binned_with = ?').run(key);
  }
}
