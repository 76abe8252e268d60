import type { Database, Statement } from 'better-sqlite3';
import type { UserInfoAnswer } from '../../common/wire/harbelOrdiskClient';
import { hashPassword, isPassword } from './secrets';

export type Provider = 'tolvo' | 'yelk';

type SetField =
  | 'nick_name'
  | 'total_space'
  | 'page_size'
  | 'harbel_flag'
  | 'space_clean_info'
  | 'harbel_vip_info'
  | 'high_speed_flow_info';

/** The user information that is set. The rest is worked out, unless it was set as well. */
export type AccountInfo = Pick<UserInfoAnswer, SetField> & Partial<UserInfoAnswer>;

export interface Account {
  uid: number;
  /** Where it was made; either provider signs it in. */
  provider: Provider;
  /** The keys of its two top folders. What a user sees lies in the main one. */
  root: string;
  main: string;
  info: AccountInfo;
  /** Goes up with each change of its files. */
  change: number;
  hasPassword: boolean;
}

type Row = Omit<Account, 'info' | 'hasPassword'> & { info: string; password_hash: Buffer | null };

const firstUid = 700001;

export class AccountTable {
  private readonly byUid: Statement<[number], Row & { password_salt: Buffer | null }>;
  private readonly all: Statement<[], Row>;
  private readonly raise: Statement<[number], { change: number }>;

  constructor(private readonly db: Database) {
    this.byUid = db.prepare('SELECT * FROM accounts WHERE uid = ?');
    this.all = db.prepare('SELECT * FROM accounts ORDER BY uid');
    this.raise = db.prepare('UPDATE accounts SET change = change + 1 WHERE uid = ? RETURNING change');
  }

  get(uid: number): Account | undefined {
    const row = this.byUid.get(uid);
    return row && accountOf(row);
  }

  list(): Account[] {
    return this.all.all().map(accountOf);
  }

  add(account: Pick<Account, 'provider' | 'root' | 'main' | 'info'>): number {
    const { provider, root, main, info } = account;
    const { uid } = this.db
      .prepare<unknown[], { uid: number }>(
        `INSERT INTO accounts (uid, provider, root, main, info)
         SELECT coalesce(max(uid) + 1, ?), ?, ?, ?, ? FROM accounts RETURNING uid`,
      )
      .get(firstUid, provider, root, main, JSON.stringify(info))!;
    return uid;
  }

  setInfo(uid: number, info: AccountInfo): void {
    this.db.prepare('UPDATE accounts SET info = ? WHERE uid = ?').run(JSON.stringify(info), uid);
  }

  /** How long deleted files can be restored. */
  daysInBin(uid: number): number {
    return this.get(uid)!.info.harbel_flag > 0 ? 90 : 7;
  }

  nextChange(uid: number): number {
    return this.raise.get(uid)!.change;
  }

  /** The digest is what clients send in place of the password. */
  setPassword(uid: number, digest: string | null): void {
    const { salt, hash } = digest === null ? { salt: null, hash: null } : hashPassword(digest);
    this.db
      .prepare('UPDATE accounts SET password_salt = ?, password_hash = ? WHERE uid = ?')
      .run(salt, hash, uid);
  }

  isPassword(uid: number, digest: string): boolean {
    const { password_salt: salt, password_hash: hash } = this.byUid.get(uid)!;
    return Boolean(salt && hash && isPassword(digest, salt, hash));
  }
}

function accountOf({ uid, provider, root, main, info, change, password_hash }: Row): Account {
  return { uid, provider, root, main, info: JSON.parse(info), change, hasPassword: password_hash !== null };
}
