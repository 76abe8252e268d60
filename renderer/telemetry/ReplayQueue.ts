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

/**
 * Failures of which the collector has not confirmed that it knows. They are here from the moment in which they are told:
 * the page may go before an answer comes. They survive it, each for the account that they happened to.
 */
export class ReplayQueue {
  private entries: ReplayEntry[] = [];
  /** The ids of those that are being sent. */
  private readonly sent = new Set<string>();
  private isToBeStored = false;
  private isResting = false;
  dropped = 0;
  expired = 0;
  /** Left waiting for another account, the last time. */
  skipped = 0;

  constructor(private readonly storage: Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>) {}

  /** So many wait to be sent again. */
  get length(): number {
    return this.entries.filter(entry => !this.isSent(entry)).length;
  }

  /** It is being sent for the first time. */
  add({ name, fields }: TelemetryEvent, accountScope: string): void {
    const savedAt = Date.now();
    if (!this.take({ name, fields, replayAttempts: 1, savedAt, accountScope, fromDisk: false })) return;
    this.sent.add(fields.eventId!);
    this.persist();
  }

  /** The collector has them. */
  strike(eventIds: readonly unknown[]): void {
    this.remove(({ fields }) => eventIds.includes(fields.eventId));
  }

  /** They can be sent again, unless that was tried often enough. */
  giveBack(eventIds: readonly unknown[]): void {
    for (const eventId of eventIds) this.sent.delete(String(eventId));
    this.remove(
      ({ fields, replayAttempts }) => replayAttempts > mostAttempts && eventIds.includes(fields.eventId),
    );
  }

  /** The sender that had them has given up. */
  giveAllBack(): void {
    this.giveBack([...this.sent]);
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
    const before = this.entries.length;
    this.entries = this.entries.filter(({ savedAt }) => !isOld(savedAt));
    this.expired += before - this.entries.length;
    const waiting = this.entries.filter(entry => !this.isSent(entry));
    const released = waiting.filter(entry => ['anon', accountScope].includes(entry.accountScope));
    this.skipped = waiting.length - released.length;
    for (const entry of released) {
      entry.replayAttempts++;
      this.sent.add(entry.fields.eventId!);
    }
    this.persist();
    return released;
  }

  private isSent({ fields }: ReplayEntry): boolean {
    return this.sent.has(fields.eventId!);
  }

  private remove(isOver: (entry: ReplayEntry) => boolean): void {
    const over = this.entries.filter(isOver);
    if (!over.length) return;
    this.entries = this.entries.filter(entry => !over.includes(entry));
    for (const { fields } of over) this.sent.delete(fields.eventId!);
    this.persist();
  }

  private take(entry: ReplayEntry): boolean {
    const allowed = Object.entries(entry.fields).filter(([field, value]) => isTelemetryValue(field, value));
    const fields = Object.fromEntries(allowed);
    if (!fields.eventId || this.entries.some(each => each.fields.eventId === fields.eventId)) return false;
    if (this.entries.length >= most) {
      // What is on its way has another chance to be heard of.
      const place = this.entries.findIndex(each => this.isSent(each));
      const [over] = this.entries.splice(Math.max(0, place), 1);
      if (!this.sent.delete(over!.fields.eventId!)) this.dropped++;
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

  /**
   * Stores the queue at once. Changes that follow without a pause are stored together after them: thousands of uploads may
   * be canceled one after the other.
   */
  private persist(): void {
    this.isToBeStored = true;
    if (this.isResting) return;
    this.isResting = true;
    queueMicrotask(() => this.store());
    setTimeout(() => {
      this.isResting = false;
      if (this.isToBeStored) this.persist();
    });
  }

  private store(): void {
    this.isToBeStored = false;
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
