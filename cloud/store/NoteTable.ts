import type { Database, Statement } from 'better-sqlite3';
import type { Clock } from '../Clock';
import { Refusal } from '../refusal';
import type { AccountTable } from './AccountTable';
import { notePicture, noteText } from './noteBody';
import { md5Of, newKey } from './secrets';
import { holds, patternOf } from './textSearch';

const day = 24 * 60 * 60 * 1000;
const longestBody = 16 * 1024 * 1024;

export interface NoteText {
  title: string;
  body: string;
  /** One that the account doesn't have stands for the first. */
  group: number;
}

/** A note without its body. */
export interface Note {
  id: string;
  uid: number;
  group_id: number;
  type: number;
  title: string;
  /** The beginning of its words. */
  summary: string;
  /** The digest of its first picture, or nothing. */
  picture: string;
  md5: string;
  created: number;
  modified: number;
  /** Counts its changes. */
  version: number;
  /** When it goes for good; only for deleted notes. */
  expires: number | null;
}

/** With the words around what was looked for. */
export interface FoundNote extends Note {
  number: number;
  excerpt: string;
}

const columns = `id, uid, group_id, type, title, substr(text, 1, 100) AS summary, picture, md5, created, modified,
  version, expires`;

/** The notes of all accounts, and the deleted ones of each. */
export class NoteTable {
  private readonly one: Statement<[string], Note>;
  private readonly insert: Statement<[object]>;
  private readonly update: Statement<[object]>;

  constructor(
    private readonly db: Database,
    private readonly accounts: AccountTable,
    private readonly clock: Clock,
  ) {
    this.one = db.prepare(`SELECT ${columns} FROM notes WHERE id = ?`);
    const group =
      'coalesce((SELECT id FROM note_groups WHERE id = @group AND (uid IS NULL OR uid = @uid)), 1)';
    this.insert = db.prepare(
      `INSERT INTO notes (id, uid, group_id, type, title, created, modified, md5, picture, text, body)
       VALUES (@id, @uid, ${group}, @type, @title, @now, @now, @md5, @picture, @text, @body)`,
    );
    this.update = db.prepare(
      `UPDATE notes SET group_id = ${group}, title = @title, modified = max(@now, modified + 1),
         version = version + 1, md5 = @md5, picture = @picture, text = @text, body = @body
       WHERE id = @id`,
    );
  }

  add(uid: number, type: number, note: NoteText, now = this.clock.now()): Note {
    const id = newKey();
    this.insert.run({ id, uid, type, now, ...this.rowOf(type, note) });
    return this.one.get(id)!;
  }

  /** Two changes never have the same time: clients tell by it whether a note is still as they know it. */
  change(uid: number, id: string, note: NoteText): Note {
    const { type } = this.get(uid, id);
    this.update.run({ id, uid, now: this.clock.now(), ...this.rowOf(type, note) });
    return this.one.get(id)!;
  }

  /** One of the account's notes, or of its deleted ones. */
  get(uid: number, id: string, isDeleted = false): Note {
    this.purge(uid);
    const note = this.one.get(id);
    if (note?.uid !== uid || (note.expires !== null) !== isDeleted) throw new Refusal(1020);
    return note;
  }

  /** Nothing once the note is gone for good. */
  body(id: string): string | undefined {
    return this.db.prepare<[string], string>('SELECT body FROM notes WHERE id = ?').pluck().get(id);
  }

  /** The last changed first; group 0 stands for all. */
  list(uid: number, group: number, start: number, count: number): { notes: Note[]; total: number } {
    const its = 'uid = @uid AND deleted IS NULL AND (NOT @group OR group_id = @group)';
    return this.page(its, 'modified', { uid, group, start, count });
  }

  /** The last deleted first. */
  deleted(uid: number, start: number, count: number): { notes: Note[]; total: number } {
    this.purge(uid);
    return this.page('uid = @uid AND deleted IS NOT NULL', 'deleted', { uid, start, count });
  }

  /** By title and words, the newest first, after the one with the given number. */
  search(
    uid: number,
    text: string,
    { after = Number.MAX_SAFE_INTEGER, count }: { after?: number; count: number },
  ): { notes: FoundNote[]; total: number } {
    const its = `uid = @uid AND deleted IS NULL AND (${holds('title', text)} OR ${holds('text', text)})`;
    const found = this.db.prepare<[object], FoundNote>(
      `SELECT number, substr(text, max(1, instr(lower_case(text), @text) - 20), 100) AS excerpt, ${columns}
       FROM notes WHERE ${its} AND number < @after ORDER BY number DESC LIMIT @count`,
    );
    const values = { uid, text: text.toLowerCase(), pattern: patternOf(text), after, count };
    const total = this.db.prepare(`SELECT count(*) FROM notes WHERE ${its}`).pluck();
    return { notes: found.all(values), total: total.get(values) as number };
  }

  /** The change time stays. */
  move(uid: number, id: string, group: number): void {
    this.get(uid, id);
    this.db.prepare('UPDATE notes SET group_id = ? WHERE id = ?').run(group, id);
  }

  remove(uid: number, id: string): void {
    this.get(uid, id);
    const now = this.clock.now();
    const expires = now + this.accounts.daysInBin(uid) * day;
    this.db.prepare('UPDATE notes SET deleted = ?, expires = ? WHERE id = ?').run(now, expires, id);
  }

  restore(uid: number, id: string): void {
    this.get(uid, id, true);
    this.db.prepare('UPDATE notes SET deleted = NULL, expires = NULL WHERE id = ?').run(id);
  }

  /** For good. */
  clear(uid: number, id: string): void {
    this.get(uid, id, true);
    this.db.prepare('DELETE FROM notes WHERE id = ?').run(id);
  }

  private page(
    its: string,
    latest: 'modified' | 'deleted',
    values: object,
  ): { notes: Note[]; total: number } {
    const page = this.db.prepare<[object], Note>(
      `SELECT ${columns} FROM notes WHERE ${its} ORDER BY ${latest} DESC, number DESC LIMIT @count OFFSET @start`,
    );
    const total = this.db.prepare(`SELECT count(*) FROM notes WHERE ${its}`).pluck();
    return { notes: page.all(values), total: total.get(values) as number };
  }

  private purge(uid: number): void {
    this.db.prepare('DELETE FROM notes WHERE uid = ? AND expires <= ?').run(uid, this.clock.now());
  }

  private rowOf(type: number, { title, body, group }: NoteText) {
    if (Buffer.byteLength(body) > longestBody) throw new Refusal(1029);
    return {
      group,
      title,
      body,
      md5: md5Of(body),
      picture: notePicture(body)?.digest ?? '',
      text: noteText(type, body),
    };
  }
}
