import type { Database, Statement } from 'better-sqlite3';
import type { Clock } from '../Clock';
import { Refusal } from '../refusal';
import { checkName } from './nodeName';

export interface NoteGroup {
  id: number;
  /** Nothing for those that every account has and nobody changes. */
  uid: number | null;
  name: string;
  created: number;
  modified: number;
  /** Its notes, without the deleted ones. */
  notes: number;
}

/** Clients take a group of this name for the deleted notes. */
const reserved = '最近删除';

/** The groups into which accounts sort their notes. */
export class NoteGroupTable {
  private readonly all: Statement<[object], NoteGroup>;

  constructor(
    private readonly db: Database,
    private readonly clock: Clock,
  ) {
    this.all = db.prepare(
      `SELECT note_groups.*, count(notes.id) AS notes FROM note_groups
         LEFT JOIN notes ON group_id = note_groups.id AND notes.uid = @uid AND deleted IS NULL
       WHERE note_groups.uid IS NULL OR note_groups.uid = @uid GROUP BY note_groups.id ORDER BY note_groups.id`,
    );
  }

  /** Those that everybody has come first. */
  of(uid: number): NoteGroup[] {
    return this.all.all({ uid });
  }

  /** One in which the account can have notes. */
  get(uid: number, id: number): NoteGroup {
    const group = this.of(uid).find(group => group.id === id);
    if (!group) throw new Refusal(1020);
    return group;
  }

  add(uid: number, name: string): NoteGroup {
    this.checkName(uid, name);
    const now = this.clock.now();
    const { lastInsertRowid } = this.db
      .prepare('INSERT INTO note_groups (uid, name, created, modified) VALUES (?, ?, ?, ?)')
      .run(uid, name, now, now);
    return this.get(uid, Number(lastInsertRowid));
  }

  rename(uid: number, id: number, name: string): NoteGroup {
    this.own(uid, id);
    this.checkName(uid, name, id);
    this.db
      .prepare('UPDATE note_groups SET name = ?, modified = ? WHERE id = ?')
      .run(name, this.clock.now(), id);
    return this.get(uid, id);
  }

  /** Its notes stay. */
  drop(uid: number, id: number): void {
    this.own(uid, id);
    this.db.prepare('DELETE FROM note_groups WHERE id = ?').run(id);
  }

  private own(uid: number, id: number): void {
    if (this.get(uid, id).uid === null) throw new Refusal(1020);
  }

  private checkName(uid: number, name: string, id?: number): void {
    checkName(name);
    const isTaken = this.of(uid).some(group => group.name === name && group.id !== id);
    if (isTaken || name === reserved) throw new Refusal(1051);
  }
}
