import path from 'node:path';
import Database from 'better-sqlite3';

/** Transfers and their failures, failures and speed of pages, the same of the host, and what is used how often. */
export type ReportSource = 'telemetry' | 'page' | 'host' | 'usage';

/** One thing that a client has told. */
export interface Report {
  source: ReportSource;
  name: string;
  uid: string;
  fields: Record<string, unknown>;
  /** What the client should not have sent, or not so. */
  faults: string[];
}

/** How the request with a report came. */
export interface ReportWay {
  /** A page that goes leaves a beacon. */
  via: 'beacon' | 'xhr';
  gzip: boolean;
  bytes: number;
}

export interface StoredReport extends Report, ReportWay {
  id: number;
  at: number;
  /** How often it has come: clients repeat what they believe lost. */
  times: number;
}

/** A request as it came. */
export interface ReportBody {
  id: number;
  at: number;
  source: ReportSource;
  address: string;
  body: string;
  /** As it was sent. */
  bytes: number;
}

export interface ReportFilter {
  after?: number;
  source?: string;
  name?: string;
  text?: string;
  /** The newest of them. */
  most?: number;
}

type Row = Omit<StoredReport, 'fields' | 'faults' | 'gzip'> & {
  fields: string;
  faults: string;
  gzip: number;
};

const kept = 20_000;
/** Any page in a person's browser can send reports, and packed ones unfold to a thousand times their size. */
const mostBytes = 256 * 1024 * 1024;
const longestReport = 128 * 1024;

/** People look at many at once. */
const shortened = (report: Report): Report =>
  JSON.stringify(report).length > longestReport
    ? { source: report.source, name: report.name.slice(0, 100), uid: '', fields: {}, faults: ['too long'] }
    : report;

/** The newest reports of all clients, in a file of their own: nothing of the drive depends on them. */
export class ReportTable {
  private readonly db: Database.Database;
  private readonly addBody: Database.Statement;
  private readonly addReport: Database.Statement;
  private readonly dropOld: Database.Statement[];
  private readonly dropOlderHalf: Database.Statement[];

  constructor(folder: string) {
    this.db = new Database(path.join(folder, 'reports.db'));
    this.db.pragma('journal_mode = WAL');
    this.db.pragma('synchronous = OFF');
    const form = 2;
    if (this.db.pragma('user_version', { simple: true }) !== form) {
      this.db.exec(
        `DROP TABLE IF EXISTS bodies; DROP TABLE IF EXISTS reports; PRAGMA user_version = ${form}`,
      );
    }
    this.db.exec(`
      CREATE TABLE IF NOT EXISTS bodies (
        id INTEGER PRIMARY KEY AUTOINCREMENT, at INTEGER, source TEXT, address TEXT, body TEXT, bytes INTEGER);
      CREATE TABLE IF NOT EXISTS reports (
        id INTEGER PRIMARY KEY AUTOINCREMENT, at INTEGER, source TEXT, name TEXT, uid TEXT, event_id TEXT UNIQUE,
        times INTEGER DEFAULT 1, fields TEXT, faults TEXT, via TEXT, gzip INTEGER, bytes INTEGER);
      CREATE INDEX IF NOT EXISTS reports_by_name ON reports (source, name);`);
    this.addBody = this.db.prepare(
      'INSERT INTO bodies (at, source, address, body, bytes) VALUES (?, ?, ?, ?, ?)',
    );
    this.addReport = this.db.prepare(
      `INSERT INTO reports (at, source, name, uid, event_id, fields, faults, via, gzip, bytes)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)
       ON CONFLICT (event_id) DO UPDATE SET times = times + 1`,
    );
    const dropUpTo = (last: string) =>
      ['bodies', 'reports'].map(table =>
        this.db.prepare(`DELETE FROM ${table} WHERE id <= (SELECT ${last} FROM ${table})`),
      );
    this.dropOld = dropUpTo(`max(id) - ${kept}`);
    this.dropOlderHalf = dropUpTo('avg(id)');
  }

  add(request: Pick<ReportBody, 'at' | 'source' | 'address' | 'body'> & ReportWay, reports: Report[]): void {
    const { at, source, address, body, via, gzip, bytes } = request;
    this.db.transaction(() => {
      this.addBody.run(at, source, address, body, bytes);
      for (const { source, name, uid, fields, faults } of reports.map(shortened)) {
        const { eventId = null } = fields;
        const texts = [fields, faults].map(each => JSON.stringify(each));
        this.addReport.run(at, source, name, uid, eventId, ...texts, via, Number(gzip), bytes);
      }
      for (const drop of this.dropOld) drop.run();
      if (this.usedBytes() > mostBytes) for (const drop of this.dropOlderHalf) drop.run();
    })();
  }

  private usedBytes(): number {
    const [pages, free, size] = ['page_count', 'freelist_count', 'page_size'].map(
      name => this.db.pragma(name, { simple: true }) as number,
    );
    return (pages! - free!) * size!;
  }

  /** Newest first. */
  list({ after = 0, source, name, text, most = kept }: ReportFilter): StoredReport[] {
    const rows = this.db
      .prepare<unknown[], Row>(
        `SELECT id, at, source, name, uid, times, fields, faults, via, gzip, bytes FROM reports
         WHERE id > @after AND (@source IS NULL OR source = @source) AND (@name IS NULL OR name = @name)
         AND (@text IS NULL OR instr(lower(source || ' ' || name || ' ' || uid || ' ' || fields || faults), @text))
         ORDER BY id DESC LIMIT @most`,
      )
      .all({
        after,
        source: source ?? null,
        name: name ?? null,
        text: text?.toLowerCase() ?? null,
        most,
      });
    return rows.map(row => ({
      ...row,
      gzip: row.gzip === 1,
      fields: JSON.parse(row.fields),
      faults: JSON.parse(row.faults),
    }));
  }

  bodies({ after = 0, source }: ReportFilter): ReportBody[] {
    return this.db
      .prepare<unknown[], ReportBody>(
        `SELECT id, at, source, address, body, bytes FROM bodies
         WHERE id > @after AND (@source IS NULL OR source = @source) ORDER BY id DESC`,
      )
      .all({ after, source: source ?? null });
  }

  countsOfNames(): { source: ReportSource; name: string; count: number }[] {
    return this.db
      .prepare<[], { source: ReportSource; name: string; count: number }>(
        'SELECT source, name, sum(times) AS count FROM reports GROUP BY source, name ORDER BY source, name',
      )
      .all();
  }

  countsOfSources(): { source: ReportSource; requests: number; bytes: number }[] {
    return this.db
      .prepare<[], { source: ReportSource; requests: number; bytes: number }>(
        'SELECT source, count(*) AS requests, sum(bytes) AS bytes FROM bodies GROUP BY source ORDER BY source',
      )
      .all();
  }

  close(): void {
    this.db.close();
  }
}
