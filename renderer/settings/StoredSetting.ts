export type Change<Value> = (value: Value) => Value;

interface Host<Value> {
  read(): Promise<Value>;
  write(value: Value): Promise<unknown>;
}

interface Shown<Value> {
  value: Value;
  /** The last change wasn't taken, and the value before is shown again. */
  hasFailed: boolean;
}

/**
 * One of the host's settings as this window shows it, with the changes that are on their way. Other windows write it,
 * too: each change is put on what the host holds at that moment, and is never sent without having read that.
 */
export class StoredSetting<Value> {
  private shown: Shown<Value>;
  private changes: Change<Value>[] = [];
  private isSaving = false;
  private readonly listeners = new Set<() => void>();

  constructor(
    private readonly host: Host<Value>,
    /** As far as it is known. */
    private stored: Value,
  ) {
    this.shown = { value: stored, hasFailed: false };
  }

  readonly get = (): Shown<Value> => this.shown;

  /** Answers its stop. */
  readonly subscribe = (listener: () => void): (() => void) => {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  };

  /** Never fails: without an answer the value stays. */
  async load(): Promise<void> {
    const before = this.stored;
    const stored = await this.host.read().catch(() => before);
    // What was saved meanwhile is newer.
    if (this.isSaving || this.stored !== before) return;
    this.stored = stored ?? before;
    this.show(this.shown.hasFailed);
  }

  /** Never fails, either: `hasFailed` tells. */
  readonly change = async (change: Change<Value>): Promise<void> => {
    this.changes.push(change);
    this.show();
    if (this.isSaving) return;
    this.isSaving = true;
    while (this.changes.length) await this.save();
    this.isSaving = false;
  };

  /** All that waits by then goes together. */
  private async save(): Promise<void> {
    let leaving = [...this.changes];
    let hasFailed = false;
    try {
      const before = await this.host.read();
      leaving = [...this.changes];
      const next = applied(leaving, before);
      await this.host.write(next);
      this.stored = next;
    } catch {
      hasFailed = true;
      this.stored = await this.host.read().catch(() => this.stored);
    }
    this.changes = this.changes.filter(change => !leaving.includes(change));
    this.show(hasFailed);
  }

  private show(hasFailed = false): void {
    this.shown = { value: applied(this.changes, this.stored), hasFailed };
    for (const listener of this.listeners) listener();
  }
}

const applied = <Value>(changes: Change<Value>[], value: Value): Value =>
  changes.reduce((changed, change) => change(changed), value);
