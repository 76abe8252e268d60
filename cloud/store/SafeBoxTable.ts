import type { Database, Statement } from 'better-sqlite3';
import { hashPassword, isPassword } from './secrets';

/** An account's folder for files that open with a second password. */
export interface SafeBoxRow {
  /** The keys of its two top folders, as an account has them. What a user sees lies in the main one. */
  root: string;
  main: string;
  /** Where codes go when the password is forgotten. */
  phone: string | null;
  mail: string | null;
}

export interface ChosenQuestion {
  step: number;
  question: number;
}

export type Answered = ChosenQuestion & { answer: string };

interface Secret {
  salt: Buffer;
  hash: Buffer;
}

/** The safe boxes, and how their owners prove to be the owners. */
export class SafeBoxTable {
  private readonly one: Statement<[number], SafeBoxRow>;
  private readonly password: Statement<[number], Secret>;
  private readonly answers: Statement<[number], ChosenQuestion & Secret>;

  constructor(private readonly db: Database) {
    this.one = db.prepare('SELECT root, main, phone, mail FROM safe_boxes WHERE uid = ?');
    this.password = db.prepare(
      'SELECT password_salt AS salt, password_hash AS hash FROM safe_boxes WHERE uid = ?',
    );
    this.answers = db.prepare(
      'SELECT step, question, salt, hash FROM safe_answers WHERE uid = ? ORDER BY step',
    );
  }

  get(uid: number): SafeBoxRow | undefined {
    return this.one.get(uid);
  }

  /** The digest is what clients send in place of the password. */
  add(uid: number, { root, main }: Pick<SafeBoxRow, 'root' | 'main'>, digest: string): void {
    const { salt, hash } = hashPassword(digest);
    this.db
      .prepare(
        'INSERT INTO safe_boxes (uid, root, main, password_salt, password_hash) VALUES (?, ?, ?, ?, ?)',
      )
      .run(uid, root, main, salt, hash);
  }

  setPassword(uid: number, digest: string): void {
    const { salt, hash } = hashPassword(digest);
    this.db
      .prepare('UPDATE safe_boxes SET password_salt = ?, password_hash = ? WHERE uid = ?')
      .run(salt, hash, uid);
  }

  isPassword(uid: number, digest: string): boolean {
    const { salt, hash } = this.password.get(uid)!;
    return isPassword(digest, salt, hash);
  }

  setContact(uid: number, kind: 'phone' | 'mail', contact: string): void {
    this.db.prepare(`UPDATE safe_boxes SET ${kind} = ? WHERE uid = ?`).run(contact, uid);
  }

  questions(uid: number): ChosenQuestion[] {
    return this.answers.all(uid).map(({ step, question }) => ({ step, question }));
  }

  setAnswers(uid: number, answers: readonly Answered[]): void {
    this.db.transaction(() => {
      this.db.prepare('DELETE FROM safe_answers WHERE uid = ?').run(uid);
      const insert = this.db.prepare('INSERT INTO safe_answers VALUES (?, ?, ?, ?, ?)');
      for (const { step, question, answer } of answers) {
        const { salt, hash } = hashPassword(plain(answer));
        insert.run(uid, step, question, salt, hash);
      }
    })();
  }

  /** For each question that the user has chosen, in their order, whether it is answered rightly. */
  check(uid: number, answers: readonly Answered[]): (ChosenQuestion & { isRight: boolean })[] {
    return this.answers.all(uid).map(({ step, question, salt, hash }) => {
      const given = answers.find(each => each.step === step && each.question === question);
      return { step, question, isRight: isPassword(plain(given?.answer ?? ''), salt, hash) };
    });
  }
}

/** Clients send answers with the spaces that somebody has typed, or without. */
const plain = (answer: string) => answer.trim();
