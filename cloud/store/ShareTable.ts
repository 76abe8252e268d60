import type { Database, Statement } from 'better-sqlite3';
import type { Clock } from '../Clock';
import type { DriveNode } from './NodeTable';
import { newLinkKey } from './secrets';

export interface NewShare {
  /** Whose files they are. */
  uid: number;
  name: string;
  /** Empty: whoever has the link may look. */
  pwd: string;
  /** 0 for never. */
  expires: number;
  /** Lets people join a group and shows nothing of what lies in it. */
  is_invitation: 0 | 1;
}

export interface Share extends NewShare {
  key: string;
  created: number;
  /** Goes up with each change of the code: whoever knew the one before has to ask again. */
  edition: number;
  views: number;
  downloads: number;
}

/** As its maker sees it, with what is left of the files, folders and notes. */
export interface ListedShare extends Share {
  files: number;
  dirs: number;
  notes: number;
}

/** What users show to others: files, notes, and folders with everything below them. */
export class ShareTable {
  private readonly insert: Statement<[Share]>;
  private readonly insertNode: Statement<[string, string]>;
  private readonly insertNote: Statement<[string, string]>;
  private readonly live: Statement<[object], Share>;
  private readonly own: Statement<[number, number, number], ListedShare>;
  private readonly shared: Statement<[string], DriveNode>;
  private readonly sharedNotes: Statement<[string], string>;
  private readonly holding: Statement<[object]>;
  private readonly note: Statement<[number, string]>;
  private readonly opened: Statement<[object]>;

  constructor(
    private readonly db: Database,
    private readonly clock: Clock,
  ) {
    this.insert = db.prepare(
      `INSERT INTO shares (key, uid, name, pwd, created, expires, is_invitation)
       VALUES (@key, @uid, @name, @pwd, @created, @expires, @is_invitation)`,
    );
    this.insertNode = db.prepare('INSERT INTO shared_nodes (share, node) VALUES (?, ?)');
    this.insertNote = db.prepare('INSERT INTO shared_notes (share, note) VALUES (?, ?)');
    const isLive = 'NOT ended AND (NOT expires OR expires > @now)';
    this.live = db.prepare(`SELECT * FROM shares WHERE key = @key AND ${isLive}`);
    const notes = 'FROM shared_notes JOIN notes ON id = note AND deleted IS NULL WHERE share =';
    this.own = db.prepare(
      `SELECT shares.*, count(nodes.key) - total(is_dir) AS files, total(is_dir) AS dirs,
         (SELECT count(*) ${notes} shares.key) AS notes
       FROM shares LEFT JOIN shared_nodes ON share = shares.key
         LEFT JOIN nodes ON nodes.key = node AND binned_with IS NULL
       WHERE shares.uid = ? AND NOT ended GROUP BY shares.key
       ORDER BY shares.created DESC, max(shared_nodes.rowid) DESC LIMIT ? OFFSET ?`,
    );
    this.shared = db.prepare(
      `SELECT nodes.* FROM shared_nodes JOIN nodes ON nodes.key = node
       WHERE share = ? AND binned_with IS NULL ORDER BY shared_nodes.rowid`,
    );
    this.sharedNotes = db
      .prepare<[string], string>(`SELECT note ${notes} ? ORDER BY shared_notes.rowid`)
      .pluck();
    const above = `WITH RECURSIVE above (node) AS (
      SELECT key FROM nodes WHERE key = @node AND binned_with IS NULL
      UNION SELECT parent FROM above JOIN nodes ON key = node
    )`;
    this.holding = db.prepare(
      `${above} SELECT 1 FROM above JOIN shared_nodes USING (node) WHERE share = @share`,
    );
    this.note = db.prepare('REPLACE INTO opened_shares SELECT ?, key, edition FROM shares WHERE key = ?');
    this.opened = db.prepare(
      `${above}
       SELECT 1 FROM above JOIN shared_nodes USING (node) JOIN shares ON shares.key = share
         JOIN opened_shares USING (share, edition)
       WHERE opened_shares.uid = @uid AND NOT is_invitation AND ${isLive}`,
    );
  }

  add(share: NewShare, nodes: readonly string[], notes: readonly string[] = []): Share {
    const made = {
      ...share,
      key: newLinkKey(),
      created: this.clock.now(),
      edition: 1,
      views: 0,
      downloads: 0,
    };
    this.db.transaction(() => {
      this.insert.run(made);
      for (const node of nodes) this.insertNode.run(made.key, node);
      for (const note of notes) this.insertNote.run(made.key, note);
    })();
    return made;
  }

  /** Unless it has ended. */
  get(key: string): Share | undefined {
    return this.live.get({ key, now: this.clock.now() });
  }

  /** The newest first, those past their end date included. */
  list(uid: number, start: number, count: number): ListedShare[] {
    return this.own.all(uid, count, start);
  }

  count(uid: number): number {
    const count = this.db.prepare('SELECT count(*) FROM shares WHERE uid = ? AND NOT ended').pluck();
    return count.get(uid) as number;
  }

  /** Answers whether the account has such a link. */
  setPwd(uid: number, key: string, pwd: string): boolean {
    const its = 'uid = ? AND key = ? AND NOT ended';
    return this.db.transaction(() => {
      this.db.prepare(`REPLACE INTO former_codes SELECT key, pwd FROM shares WHERE ${its}`).run(uid, key);
      const set = this.db.prepare(`UPDATE shares SET pwd = ?, edition = edition + 1 WHERE ${its}`);
      return set.run(pwd, uid, key).changes > 0;
    })();
  }

  /** Whether this was the share's code before. */
  hadPwd({ key }: Share, pwd: string): boolean {
    return (
      this.db.prepare('SELECT 1 FROM former_codes WHERE share = ? AND pwd = ?').get(key, pwd) !== undefined
    );
  }

  /** Answers whether the account had such a link, also one that has ended before. */
  end(uid: number, key: string): boolean {
    return this.db.prepare('UPDATE shares SET ended = 1 WHERE uid = ? AND key = ?').run(uid, key).changes > 0;
  }

  /** Those of the account into this group. */
  endInvitations(uid: number, group: string): void {
    this.db
      .prepare(
        `UPDATE shares SET ended = 1
         WHERE uid = ? AND is_invitation AND key IN (SELECT share FROM shared_nodes WHERE node = ?)`,
      )
      .run(uid, group);
  }

  /** The files and folders that were shared, as far as they are still there. */
  nodes(share: Share): DriveNode[] {
    return this.shared.all(share.key);
  }

  /** The ids of the notes that were shared, likewise. */
  notes(share: Share): string[] {
    return this.sharedNotes.all(share.key);
  }

  /** Whether the share shows the file or folder. */
  holds(share: Share, node: string): boolean {
    return !share.is_invitation && this.holding.get({ node, share: share.key }) !== undefined;
  }

  /** No link shows these files and folders any more. */
  dropNodes(keys: readonly string[]): void {
    this.db
      .prepare('DELETE FROM shared_nodes WHERE node IN (SELECT value FROM json_each(?))')
      .run(JSON.stringify(keys));
  }

  /** The account has shown that it knows the share's present code. */
  open(uid: number, share: Share): void {
    this.note.run(uid, share.key);
  }

  isOpen(uid: number, { key, edition }: Share): boolean {
    const find = this.db.prepare('SELECT 1 FROM opened_shares WHERE uid = ? AND share = ? AND edition = ?');
    return find.get(uid, key, edition) !== undefined;
  }

  /** Whether a live share that the account has opened shows the file or folder. */
  hasOpened(uid: number, node: string): boolean {
    return this.opened.get({ uid, node, now: this.clock.now() }) !== undefined;
  }

  countView({ key }: Share): void {
    this.db.prepare('UPDATE shares SET views = views + 1 WHERE key = ?').run(key);
  }

  countDownload({ key }: Share): void {
    this.db.prepare('UPDATE shares SET downloads = downloads + 1 WHERE key = ?').run(key);
  }
}
