import type { Database, Statement } from 'better-sqlite3';

/** A folder that several accounts use together. */
export interface ShareGroup {
  /** Of its folder. */
  key: string;
  /** Whose group it is. */
  uid: number;
  name: string;
  created: number;
  /** Who has changed something in it last. */
  touched_by: number;
}

/** Share groups and their members, of whom the owner is one. */
export class GroupTable {
  private readonly one: Statement<[string], ShareGroup>;
  private readonly member: Statement<[string, number]>;
  private readonly everyMember: Statement<[string], number>;
  private readonly owned: Statement<[number], number>;
  private readonly note: Statement<[number, string]>;

  constructor(private readonly db: Database) {
    this.one = db.prepare(`${groups} WHERE nodes.key = ?`);
    this.member = db.prepare('SELECT 1 FROM group_members WHERE share_group = ? AND uid = ?');
    this.everyMember = db
      .prepare<[string], number>('SELECT uid FROM group_members WHERE share_group = ? ORDER BY joined, rowid')
      .pluck();
    this.owned = db
      .prepare<[number], number>(
        `SELECT total(size) FROM group_members JOIN nodes ON key = group_members.share_group
         WHERE group_members.uid = ? AND nodes.uid = group_members.uid`,
      )
      .pluck();
    this.note = db.prepare('UPDATE share_groups SET touched_by = ? WHERE key = ?');
  }

  add(key: string, owner: number, name: string): void {
    this.db.prepare('INSERT INTO share_groups VALUES (?, ?, ?)').run(key, name, owner);
  }

  get(key: string): ShareGroup | undefined {
    return this.one.get(key);
  }

  /** Those of which the account is a member; the newest first. */
  of(uid: number): ShareGroup[] {
    return this.db
      .prepare<[number], ShareGroup>(
        `${groups} JOIN group_members ON group_members.share_group = nodes.key AND group_members.uid = ?
         ORDER BY created DESC, nodes.rowid DESC`,
      )
      .all(uid);
  }

  /** With its members. */
  drop(key: string): void {
    this.db.prepare('DELETE FROM share_groups WHERE key = ?').run(key);
  }

  /** In the order in which they came. */
  members(key: string): number[] {
    return this.everyMember.all(key);
  }

  isMember(key: string, uid: number): boolean {
    return this.member.get(key, uid) !== undefined;
  }

  addMember(key: string, uid: number, time: number): void {
    this.db.prepare('INSERT OR IGNORE INTO group_members VALUES (?, ?, ?)').run(key, uid, time);
  }

  dropMember(key: string, uid: number): void {
    this.db.prepare('DELETE FROM group_members WHERE share_group = ? AND uid = ?').run(key, uid);
  }

  touch(key: string, uid: number): void {
    this.note.run(uid, key);
  }

  /** How many bytes lie in the account's own groups. */
  size(uid: number): number {
    return this.owned.get(uid)!;
  }
}

const groups = `SELECT nodes.key, nodes.uid, share_groups.name, created, touched_by
  FROM share_groups JOIN nodes USING (key)`;
