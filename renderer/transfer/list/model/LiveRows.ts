import type { TaskRow } from './TaskRow';

type Rows = readonly TaskRow[];

/**
 * A list whose order holds while its rows are exchanged for newer ones. Nothing is done until it is read: most lists are
 * not, most of the time.
 */
export class LiveRows {
  private rows?: Rows;
  private readonly newer = new Map<string, TaskRow>();
  /** They have no row here, or lie in a folder that is not expanded. */
  private readonly absent = new Set<string>();

  constructor(private readonly order: () => Rows) {}

  exchange(newer: Rows): void {
    for (const row of newer) if (!this.absent.has(row.id)) this.newer.set(row.id, row);
  }

  read(): Rows {
    this.rows ??= this.order();
    let rows: TaskRow[] | undefined;
    // What moves stands at the top, so few rows are looked at.
    for (let at = 0; this.newer.size && at < this.rows.length; at += 1) {
      const old = this.rows[at]!;
      const newer = this.newer.get(old.id);
      if (!newer) continue;
      rows ??= this.rows.slice();
      rows[at] = newer.like(old);
      this.newer.delete(old.id);
    }
    for (const id of this.newer.keys()) this.absent.add(id);
    this.newer.clear();
    this.rows = rows ?? this.rows;
    return this.rows;
  }
}
