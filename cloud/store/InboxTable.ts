import type { Database } from 'better-sqlite3';
import type { Clock } from '../Clock';
import type { Drive } from './Drive';
import type { Rights } from './Rights';
import { newLinkKey } from './secrets';

/** A link through which others send files into a folder. */
export interface Inbox {
  key: string;
  uid: number;
  folder: string;
  /** 0 for never. */
  expires: number;
  ended: 0 | 1;
}

/** The links that collect files. The folder itself says which one leads into it, so that listings can tell. */
export class InboxTable {
  constructor(
    private readonly db: Database,
    private readonly drive: Drive,
    private readonly rights: Rights,
    private readonly clock: Clock,
  ) {}

  /** Also one that has ended. */
  get(key: string): Inbox | undefined {
    return this.db.prepare<[string], Inbox>('SELECT * FROM inboxes WHERE key = ?').get(key);
  }

  isOpen({ ended, expires, uid, folder }: Inbox): boolean {
    const isOver = ended || (expires && expires <= this.clock.now());
    return !isOver && this.rights.find('change', uid, folder) !== undefined;
  }

  /** A folder that collects already keeps its link. */
  open(uid: number, folder: string): Inbox {
    const { inbox } = this.rights.folder('change', uid, folder, 1020);
    const there = inbox === null ? undefined : this.get(inbox);
    if (there && this.isOpen(there)) return there;
    const key = newLinkKey();
    this.db.transaction(() => {
      this.db.prepare('INSERT INTO inboxes (key, uid, folder) VALUES (?, ?, ?)').run(key, uid, folder);
      this.drive.setInbox(uid, folder, key);
    })();
    return this.get(key)!;
  }

  setExpires({ key }: Inbox, expires: number): void {
    this.db.prepare('UPDATE inboxes SET expires = ? WHERE key = ?').run(expires, key);
  }

  /** To be called before folders are shown: after its deadline a folder that collected files is like all others. */
  endExpired(uid: number): void {
    const expired = this.db.prepare<[number, number], Inbox>(
      'SELECT * FROM inboxes WHERE uid = ? AND NOT ended AND expires BETWEEN 1 AND ?',
    );
    for (const inbox of expired.all(uid, this.clock.now())) this.end(inbox);
  }

  /** Those that lead into these folders. */
  endIn(folders: readonly string[]): void {
    const open = this.db.prepare<[string], Inbox>(
      'SELECT * FROM inboxes WHERE NOT ended AND folder IN (SELECT value FROM json_each(?))',
    );
    for (const inbox of open.all(JSON.stringify(folders))) this.end(inbox);
  }

  end({ key, uid, folder }: Inbox): void {
    this.db.transaction(() => {
      this.db.prepare('UPDATE inboxes SET ended = 1 WHERE key = ?').run(key);
      if (this.rights.find('change', uid, folder)?.inbox === key) this.drive.setInbox(uid, folder, null);
    })();
  }
}
