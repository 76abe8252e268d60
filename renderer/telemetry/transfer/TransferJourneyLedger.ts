/*
 * Keeps one entry for each journey in a map and mirrors the map to storage as JSON. Attempts are
 * matched to an entry by find, merged into it by touch and closed by settle, which hands the
 * caller a copy to report. Closed entries stay in the map, so that late news of them is recognised
 * and ignored. Changes are written up to two seconds later, or at once by flushNow. loadAndSweep
 * replaces whatever is in memory, so it belongs before any recording.
 */
import type { TelemetryErrorCategory, TelemetryFieldsOf } from '../../../common/telemetry/events';
import type { TransferTaskSnapshot } from '../../../common/transferTask';
import { fileFields, toSizeBucket } from '../encoders';

type Settled = TelemetryFieldsOf<'upload_task_settled'>;
type Result = Exclude<Settled['result'], 'started' | 'unknown'>;

/** One file's way from its first attempt to its end. */
export interface TransferJourneyEntry extends Pick<Settled, 'scene' | 'fileKind' | 'fileExt' | 'sizeBucket'> {
  /** The id of its first task. */
  journeyId: string;
  /**
   * Moves on with each resumed task, while journeyId stays. It is the link by which find
   * recognises a journey under a newer id.
   */
  lastTaskId: string;
  direction: TransferTaskSnapshot['direction'];
  batchId?: string;
  sizeBytes?: number;
  createdAt: number;
  /**
   * Decides when a journey expires and which entry goes first when the ledger is full.
   */
  lastAttemptAt: number;
  attemptCount: number;
  /**
   * Once true it stays true, also after a later success; that is how a recovery is noticed.
   */
  hadFailure: boolean;
  interruptedByRestart: boolean;
  lastErrorCategory?: TelemetryErrorCategory;
  lastErrorCode?: string;
  /** How it has ended. It never opens again. */
  settledResult?: Result;
}

export type JourneyAttempt = Pick<
  TransferJourneyEntry,
  'journeyId' | 'direction' | 'batchId' | 'scene' | 'fileKind' | 'fileExt' | 'sizeBucket' | 'sizeBytes'
> & { taskId: string; attemptSeq: number };

interface Needs {
  storage: { getString(key: string): string | undefined; setString(key: string, text: string): void };
}

const key = 'transfer-monitor-ledger:v1';
const most = 200;
const longestMs = 7 * 24 * 60 * 60 * 1000;
const writeAfterMs = 2000;

/** Remembers each journey of the account until it has ended, over restarts, too. */
export class TransferJourneyLedger {
  private readonly entries = new Map<string, TransferJourneyEntry>();
  private timer?: ReturnType<typeof setTimeout>;
  private isDirty = false;

  constructor(private readonly needs: Needs) {}

  /** Answers the journeys that are given up by now. */
  loadAndSweep(): TransferJourneyEntry[] {
    // Drops changes that are not yet written, without saving them.
    this.forget();
    for (const stored of this.read()) {
      // Stored data may be damaged, so an item without an id or with an unknown direction is
      // skipped and does not spoil the rest.
      if (!stored?.journeyId || !['upload', 'download'].includes(stored.direction)) continue;
      this.entries.set(stored.journeyId, {
        ...stored,
        lastTaskId: stored.lastTaskId || stored.journeyId,
        attemptCount: Math.max(1, stored.attemptCount || 1),
        hadFailure: stored.hadFailure === true,
        interruptedByRestart: stored.interruptedByRestart === true,
      });
    }
    const abandoned = this.sweepExpired();
    // Writes at once, so that a journey given up now is not answered again after the next start.
    this.flushNow();
    return abandoned;
  }

  recordAttemptStarted(attempt: JourneyAttempt): void {
    const known = this.find(attempt.taskId, attempt.journeyId);
    if (known?.settledResult) return;
    if (known) {
      const isNewTask = known.lastTaskId !== attempt.taskId;
      const isMore = attempt.attemptSeq > known.attemptCount;
      // A task resumed after a restart may count its attempts from 1 again. With 2 attempts known
      // and a new task at 1, the count becomes 3. A higher number is taken over by touch instead.
      // This has to happen before touch, which overwrites lastTaskId.
      if (!isMore && known.interruptedByRestart && isNewTask) known.attemptCount++;
    }
    this.touch(attempt, known);
    this.schedule();
  }

  /** Answers the journey when this was its end. */
  recordAttemptResult(
    attempt: JourneyAttempt,
    end: {
      result: 'success' | 'blocked' | 'failed';
      errorCategory: TelemetryErrorCategory;
      errorCode: string;
    },
  ): TransferJourneyEntry | undefined {
    const known = this.find(attempt.taskId, attempt.journeyId);
    if (known?.settledResult) return undefined;
    const entry = this.touch(attempt, known);
    if (end.result !== 'success') {
      entry.hadFailure = true;
      entry.lastErrorCategory = end.errorCategory;
      entry.lastErrorCode = end.errorCode;
    }
    // A failed attempt leaves the journey open, because another may follow; schedule returns
    // undefined for that. Success and blocked end it.
    return end.result === 'failed' ? this.schedule() : this.settle(entry, end.result);
  }

  recordAttemptCancelled(attempt: JourneyAttempt, hadFailure: boolean): TransferJourneyEntry | undefined {
    const known = this.find(attempt.taskId, attempt.journeyId);
    if (known?.settledResult) return undefined;
    const entry = this.touch(attempt, known);
    entry.hadFailure ||= hadFailure;
    return this.settle(entry, 'cancelled');
  }

  /** These were under way when the client ended. */
  markRestartInterrupted(tasks: readonly TransferTaskSnapshot[]): void {
    for (const { id, direction, name, isDir, totalBytes, createdAt } of tasks) {
      const known = this.find(id);
      if (isDir || known?.settledResult) continue;
      // A resumed task is filed under its first journey id, so no second entry appears. A task the
      // ledger does not know gets an entry with one attempt. Since hadFailure is set, a later
      // dismissal counts as failed and a later success as recovered.
      this.entries.set(known?.journeyId ?? id, {
        ...(known ?? {
          journeyId: id,
          lastTaskId: id,
          direction,
          scene: direction === 'upload' ? 'normal' : 'disk',
          ...fileFields(name, totalBytes),
          sizeBytes: totalBytes,
          createdAt,
          attemptCount: 1,
        }),
        lastAttemptAt: Date.now(),
        hadFailure: true,
        interruptedByRestart: true,
        lastErrorCategory: 'app_restart',
        lastErrorCode: known?.lastErrorCode ?? '0',
      });
      this.trim();
      this.schedule();
    }
  }

  recordTaskDismissed(taskId: string, journeyId?: string): TransferJourneyEntry | undefined {
    const entry = this.find(taskId, journeyId);
    if (!entry || entry.settledResult) return undefined;
    // The user drops the task: after a failure this means the journey failed, otherwise it was
    // merely called off.
    return this.settle(entry, entry.hadFailure ? 'failed' : 'cancelled');
  }

  /** Nobody has touched these for a week. */
  sweepExpired(): TransferJourneyEntry[] {
    const before = Date.now() - longestMs;
    return this.open()
      .filter(({ lastAttemptAt }) => lastAttemptAt < before)
      .map(entry => {
        entry.lastErrorCategory ??= 'unknown';
        return this.settle(entry, 'abandoned');
      });
  }

  hasUnsettled(taskId: string, journeyId: string): boolean {
    const entry = this.find(taskId, journeyId);
    return entry !== undefined && !entry.settledResult;
  }

  /** The batch has grown too large for its journeys to be told one by one. */
  dropUnsettledByBatch(batchId: string): void {
    // open returns a new array, so deleting from the map during the loop is harmless. Settled
    // entries of the batch stay and go on holding off late attempts.
    for (const entry of this.open()) {
      if (!batchId || entry.batchId !== batchId) continue;
      this.entries.delete(entry.journeyId);
      this.schedule();
    }
  }

  getStats(): { ledgerSize: number; settledBacklog: number } {
    // Despite its name, settledBacklog counts the journeys that are still open.
    return { ledgerSize: this.entries.size, settledBacklog: this.open().length };
  }

  flushNow(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    if (!this.isDirty) return;
    // Reset before the write, so a write that fails is tried again only after the next change or
    // not at all.
    this.isDirty = false;
    try {
      this.needs.storage.setString(key, JSON.stringify({ v: 1, entries: [...this.entries.values()] }));
    } catch {
      // The ledger goes on in memory.
    }
  }

  resetMemory(): void {
    // Has to come before forget, which drops pending changes along with the entries.
    this.flushNow();
    this.forget();
  }

  private forget(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    this.isDirty = false;
    this.entries.clear();
  }

  private open(): TransferJourneyEntry[] {
    return [...this.entries.values()].filter(({ settledResult }) => !settledResult);
  }

  private read(): TransferJourneyEntry[] {
    try {
      // Nothing stored, broken JSON or a wrong shape all lead to an empty ledger instead of an
      // error.
      const { entries } = JSON.parse(this.needs.storage.getString(key) ?? '{}');
      return Array.isArray(entries) ? entries : [];
    } catch {
      return [];
    }
  }

  /** A task that was resumed has another id, and what it calls its journey may be the id before that. */
  private find(taskId: string, journeyId = taskId): TransferJourneyEntry | undefined {
    // Direct hits come first, the search over all entries last. Say journey 'a' was resumed as
    // 'b', and now task 'c' names 'b' as its journey: neither 'b' nor 'c' is a key, but lastTaskId
    // 'b' leads to 'a'.
    const known = this.entries.get(journeyId) ?? this.entries.get(taskId);
    if (known) return known;
    for (const entry of this.entries.values()) {
      if (entry.lastTaskId === taskId || entry.lastTaskId === journeyId) return entry;
    }
    return undefined;
  }

  /** The entry, with what the attempt tells of it. */
  private touch(
    { taskId, attemptSeq, ...attempt }: JourneyAttempt,
    known: TransferJourneyEntry | undefined,
  ): TransferJourneyEntry {
    const now = Date.now();
    const entry = known ?? {
      ...attempt,
      lastTaskId: taskId,
      createdAt: now,
      lastAttemptAt: now,
      attemptCount: 1,
      hadFailure: false,
      interruptedByRestart: false,
    };
    entry.lastTaskId = taskId;
    entry.lastAttemptAt = now;
    // Attempts may be reported out of order or numbered anew, so the count never goes down here. A
    // missing batch or size likewise leaves the known one in place.
    entry.attemptCount = Math.max(entry.attemptCount, attemptSeq);
    entry.batchId = attempt.batchId ?? entry.batchId;
    if (attempt.sizeBytes !== undefined) {
      entry.sizeBytes = attempt.sizeBytes;
      entry.sizeBucket = toSizeBucket(attempt.sizeBytes);
    }
    if (!known) {
      this.entries.set(entry.journeyId, entry);
      this.trim();
    }
    return entry;
  }

  private settle(entry: TransferJourneyEntry, result: Result): TransferJourneyEntry {
    entry.settledResult = result;
    this.schedule();
    // A copy, so that later changes to the entry do not reach what the caller reports.
    return { ...entry };
  }

  /** After each new entry. What has ended goes first, then what nobody has touched for longest. */
  private trim(): void {
    if (this.entries.size <= most) return;
    let [found, rank] = ['', Number.POSITIVE_INFINITY];
    for (const { journeyId, settledResult, lastAttemptAt } of this.entries.values()) {
      // Doubling the time puts open journeys behind settled ones: a settled entry at 1000 goes
      // before an open one at 600, which ranks 1200. Among entries of the same kind the older goes
      // first. One call removes a single entry, enough for one that was just added.
      const own = settledResult ? lastAttemptAt : lastAttemptAt * 2;
      if (own < rank) [found, rank] = [journeyId, own];
    }
    this.entries.delete(found);
    this.isDirty = true;
  }

  private schedule(): undefined {
    this.isDirty = true;
    // A running timer is kept and not restarted, so a steady stream of changes cannot put off the
    // write.
    this.timer ??= setTimeout(() => this.flushNow(), writeAfterMs);
  }
}
