import { isTelemetryEvent, isTelemetryValue, type TelemetryEventName } from '../../common/telemetry/events';

export interface TelemetryEvent {
  name: TelemetryEventName;
  fields: Record<string, string>;
}

export interface ReplayEntry extends TelemetryEvent {
  /** How often it has failed. */
  replayAttempts: number;
  savedAt: number;
  accountScope: string;
  fromDisk: boolean;
}

const key = 'harbel:tarrow:failed-replay:v1';
const most = 50;
const mostAttempts = 2;
const dayMs = 24 * 60 * 60 * 1000;

/** Failures of which nobody has heard yet. They survive the page, each for the account that they happened to. */
export class ReplayQueue {
  private entries: ReplayEntry[] = [];
  dropped = 0;
  expired = 0;
  /** Left waiting for another account, the last time. */
  skipped = 0;

  constructor(private readonly storage: Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>) {}

  get length(): number {
    return this.entries.length;
  }

  add({ name, fields }: TelemetryEvent, attempts: number, accountScope: string): void {
    if (attempts >= mostAttempts) return;
    const savedAt = Date.now();
    if (this.take({ name, fields, replayAttempts: attempts + 1, savedAt, accountScope, fromDisk: false })) {
      this.persist();
    }
  }

  load(): void {
    const stored = this.read();
    for (const entry of stored) {
      const { name, fields, savedAt, replayAttempts = 1, accountScope = 'anon' } = entry;
      if (!isTelemetryEvent(String(name)) || !fields || !savedAt || replayAttempts >= mostAttempts) continue;
      if (isOld(savedAt)) this.expired++;
      else this.take({ name: name!, fields, replayAttempts, savedAt, accountScope, fromDisk: true });
    }
    if (stored.length !== this.entries.length) this.persist();
  }

  /** Hands out what the account may send, and what is nobody's. */
  release(accountScope: string): ReplayEntry[] {
    const fresh = this.entries.filter(({ savedAt }) => !isOld(savedAt));
    this.expired += this.entries.length - fresh.length;
    const isReady = (entry: ReplayEntry) => ['anon', accountScope].includes(entry.accountScope);
    this.entries = fresh.filter(entry => !isReady(entry));
    this.skipped = this.entries.length;
    this.persist();
    return fresh.filter(isReady);
  }

  private take(entry: ReplayEntry): boolean {
    const allowed = Object.entries(entry.fields).filter(([field, value]) => isTelemetryValue(field, value));
    const fields = Object.fromEntries(allowed);
    if (fields.eventId && this.entries.some(each => each.fields.eventId === fields.eventId)) return false;
    if (this.entries.length >= most) {
      this.entries.shift();
      this.dropped++;
    }
    this.entries.push({ ...entry, fields });
    return true;
  }

  private read(): Partial<ReplayEntry>[] {
    try {
      const stored: unknown = JSON.parse(this.storage.getItem(key) ?? '[]');
      if (Array.isArray(stored)) return stored.filter(entry => typeof entry === 'object' && entry !== null);
    } catch {
      // What can't be read is overwritten.
    }
    this.persist();
    return [];
  }

  private persist(): void {
    try {
      const stored = this.entries.map(({ fromDisk, ...entry }) => entry);
      if (stored.length) this.storage.setItem(key, JSON.stringify(stored));
      else this.storage.removeItem(key);
    } catch {
      // The queue lives on in memory.
    }
  }
}

const isOld = (savedAt: number): boolean => Date.now() - savedAt > dayMs;
