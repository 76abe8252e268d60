import type { Database, Statement } from 'better-sqlite3';
import type { Clock } from '../Clock';
import { isPicture } from '../isPicture';
import type { DriveNode } from './NodeTable';

/** As the web API calls them. */
const types = {
  upload: '1',
  download: '2',
  share: '3',
  move: '5',
  rename: '6',
  favorite: '7',
  create: '8',
  edit: '9',
} as const;

export type Action = keyof typeof types;

/** A row of the list. It can stand for several pictures, or for a folder in which much was done. */
export interface Feed {
  id: number;
  day: number;
  type: string;
  source: string;
  created: number;
  time: number;
  /** In place of files. */
  note: string | null;
  /** How many of its files are still there. */
  total: number;
}

const atOnce = 10 * 60 * 1000;
const mostFiles = 10;

const dayOf = (time: number) => new Date(time).setHours(0, 0, 0, 0) / 1000;

/** What the accounts have done lately. Rows of files and notes that are deleted aren't listed. */
export class ActivityTable {
  private readonly forget: Statement<[object]>;
  private readonly near: Statement<[object], number>;
  private readonly mainFolder: Statement<[number], string>;
  private readonly insert: Statement<[object]>;
  private readonly touch: Statement<[number, number]>;
  private readonly addNode: Statement<[number | bigint, string]>;
  private readonly drop: Statement<[number, number]>;
  private readonly noteAgain: Statement<[object]>;
  private readonly insertNote: Statement<[object]>;
  private readonly dayPage: Statement<[number, number, number], number>;
  private readonly page: Statement<[object], Feed>;
  private readonly nodePage: Statement<[object], DriveNode & { number: number }>;

  constructor(
    private readonly db: Database,
    private readonly clock: Clock,
  ) {
    const files = 'feed_nodes JOIN nodes ON nodes.key = node AND binned_with IS NULL';
    const hasFiles = `EXISTS (SELECT 1 FROM ${files} WHERE feed = feeds.id)`;
    const isListed = `(${hasFiles} OR EXISTS (SELECT 1 FROM notes WHERE notes.id = note AND deleted IS NULL))`;
    this.forget = db.prepare(
      `DELETE FROM feed_nodes WHERE node = @node
         AND EXISTS (SELECT 1 FROM feeds WHERE id = feed AND uid = @uid AND day = @day AND type = @type)`,
    );
    this.near = db
      .prepare<object, number>(
        `SELECT id FROM feeds INDEXED BY feeds_by_folder
         WHERE uid = @uid AND day = @day AND time > @since AND type = @type AND source = @source
           AND folder = @folder AND kind = @kind AND ${hasFiles}`,
      )
      .pluck();
    this.mainFolder = db.prepare<[number], string>('SELECT main FROM accounts WHERE uid = ?').pluck();
    this.insert = db.prepare(
      `INSERT INTO feeds (uid, day, type, source, folder, kind, created, time)
       VALUES (@uid, @day, @type, @source, @folder, @kind, @time, @time)`,
    );
    this.touch = db.prepare('UPDATE feeds SET time = ? WHERE id = ?');
    this.addNode = db.prepare('INSERT INTO feed_nodes (feed, node) VALUES (?, ?)');
    this.drop = db.prepare('DELETE FROM feeds WHERE id = ? AND uid = ?');
    this.noteAgain = db.prepare(
      'UPDATE feeds SET time = @time, source = @source WHERE note = @note AND day = @day AND type = @type',
    );
    this.insertNote = db.prepare(
      `INSERT INTO feeds (uid, day, type, source, folder, kind, created, time, note)
       VALUES (@uid, @day, @type, @source, '', 'note', @time, @time, @note)`,
    );
    this.dayPage = db
      .prepare<[number, number, number], number>(
        `SELECT DISTINCT day FROM feeds WHERE uid = ? AND day < ? AND ${isListed} ORDER BY day DESC LIMIT ?`,
      )
      .pluck();
    this.page = db.prepare(
      `SELECT *, (SELECT count(*) FROM ${files} WHERE feed = feeds.id) AS total FROM feeds
       WHERE uid = @uid AND day = @day AND (time, id) < (@time, @id) AND ${isListed}
       ORDER BY time DESC, id DESC LIMIT @count`,
    );
    this.nodePage = db.prepare(
      `SELECT nodes.*, feed_nodes.id AS number FROM ${files} JOIN feeds ON feeds.id = feed
       WHERE feeds.uid = @uid AND feeds.id = @feed AND feed_nodes.id > @after ORDER BY feed_nodes.id LIMIT @count`,
    );
  }

  /**
   * To be called within the change that it is about. The same again on one day moves the row up. What others show the
   * account, or use together with it, is left out, and so is what lies in its safe box.
   */
  record(uid: number, action: Action, source: string, node: DriveNode, time = this.clock.now()): void {
    if (node.uid !== uid || node.share_group || node.in_safe_box) return;
    const type = types[action];
    const day = dayOf(time);
    const row = { uid, day, type, source, folder: node.parent, time };
    const near = (kind: string) => this.near.all({ ...row, kind, since: time - atOnce });
    this.forget.run({ uid, day, type, node: node.key });

    const add = (kind: string, key = node.key) =>
      this.addNode.run(this.insert.run({ ...row, kind }).lastInsertRowid, key);
    const [there] = near(isPicture(node.name) ? 'pictures' : 'whole folder');
    if (node.is_dir) {
      add('folder');
    } else if (there !== undefined) {
      this.touch.run(time, there);
      if (isPicture(node.name)) this.addNode.run(there, node.key);
    } else if (isPicture(node.name)) {
      add('pictures');
    } else if (node.parent === this.mainFolder.get(uid)) {
      // The whole drive is nothing that could be opened, shared or deleted as one.
      add('file');
    } else {
      const others = near('file');
      if (others.length < mostFiles) {
        add('file');
        return;
      }
      for (const id of others) this.drop.run(id, uid);
      add('whole folder', node.parent);
    }
  }

  /** The same again on one day moves the row up. */
  recordNote(uid: number, action: Action, source: string, note: string, time = this.clock.now()): void {
    const row = { uid, type: types[action], source, note, time, day: dayOf(time) };
    if (!this.noteAgain.run(row).changes) this.insertNote.run(row);
  }

  /** Those before the given one, the newest first. */
  days(uid: number, before: number, count: number): number[] {
    return this.dayPage.all(uid, before, count);
  }

  /** The latest first, after the given place. */
  feeds(uid: number, day: number, after: { time: number; id: number }, count: number): Feed[] {
    return this.page.all({ uid, day, ...after, count });
  }

  nodesOf(uid: number, feed: number, after: number, count: number): (DriveNode & { number: number })[] {
    return this.nodePage.all({ uid, feed, after, count });
  }

  /** Nothing that was done with these files and folders is shown any more. */
  forgetNodes(keys: readonly string[]): void {
    this.db
      .prepare('DELETE FROM feed_nodes WHERE node IN (SELECT value FROM json_each(?))')
      .run(JSON.stringify(keys));
  }

  hide(uid: number, feeds: number[]): void {
    this.db.transaction(() => {
      for (const id of feeds) this.drop.run(id, uid);
    })();
  }
}
