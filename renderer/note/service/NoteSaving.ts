import { messageOf } from '../../foundation/errors';
import { translate } from '../../foundation/i18n/i18n';
import type { NetworkService } from '../../foundation/network/NetworkService';
import { NoteTooLongError } from '../errors';
import { isRefusedAsNote } from './NoteApi';
import { isPending, longestDelay, type NoteRecord } from './NoteRecords';
import type { NoteSaver } from './NoteSaver';
import { Turns } from './Turns';
import type { UnsentNotes } from './unsent';

/** In milliseconds after the last change. */
const pause = 1500;
/** In milliseconds: so often one looks whether an older text has replaced a newer one. It mostly comes soon. */
const lookingPauses = { soon: 1000, later: 20_000 };
const soonFor = 30_000;
/** Longer ones are looked at seldom. */
const longText = 50_000;

/** Whatever others write between the last look and the older text is lost. */
function lookingPauseOf({ doubtUntil = 0, latest = '' }: NoteRecord): number {
  const isSoon = doubtUntil - Date.now() > longestDelay - soonFor;
  return isSoon && latest.length < longText ? lookingPauses.soon : lookingPauses.later;
}
/** In seconds after each failure; from then on the last one holds. */
const retries = [5, 10, 20, 40, 60];

interface NoteSavingNeeds {
  saver: NoteSaver;
  unsent: UnsentNotes;
  network: Pick<NetworkService, 'onStatusChange'>;
  /** Nothing while none is being saved. */
  onSaving(note?: NoteRecord): void;
  /** Tells people why a text can't be saved. */
  tell(reason: string): void;
}

/** Decides when notes are saved: one after the other, a while after the last change, and again until it works. */
export class NoteSaving {
  /** Everything that changes notes on the service waits here for the one before. */
  readonly turns = new Turns();
  private readonly timers = new Map<NoteRecord, ReturnType<typeof setTimeout>>();
  private readonly failures = new Map<NoteRecord, number>();
  /** The service doesn't take their texts. They wait for the next change. */
  private readonly refused = new Set<NoteRecord>();
  /** From the last time. What was sent then may still be on its way. */
  private readonly leftOver: Set<NoteRecord>;
  private readonly queued = new Map<NoteRecord, Promise<void>>();
  private readonly stopListening: () => void;
  /** People know that a quit would take words along. */
  private isRiskTold = false;

  constructor(private readonly needs: NoteSavingNeeds) {
    this.leftOver = new Set(needs.unsent.all());
    this.stopListening = needs.network.onStatusChange(isOnline => {
      if (isOnline) void this.saveAll();
    });
  }

  soon(note: NoteRecord): void {
    this.refused.delete(note);
    this.leftOver.delete(note);
    this.plan(note, pause);
  }

  /** An older text may still replace what the service has. */
  lookLater(note: NoteRecord): void {
    if (isPending(note)) this.plan(note, lookingPauseOf(note));
  }

  /** Fails when it can't be saved, and tries again later all the same. */
  now(note: NoteRecord): Promise<void> {
    return this.turns.take(() => this.save(note), { isUrgent: true });
  }

  /** What the service takes, as far as it can be had. Never fails. */
  async saveAll(): Promise<void> {
    const notes = this.needs.unsent.all();
    const wanted = notes.filter(note => !this.refused.has(note) && !this.leftOver.has(note));
    await Promise.all(wanted.map(note => this.queue(note)));
  }

  saveLeftOver(): Promise<void> {
    this.leftOver.clear();
    return this.saveAll();
  }

  /**
   * For whoever has the turn and wants to do something else with the note. A text that the service doesn't take won't
   * stop them.
   */
  async finish(note: NoteRecord): Promise<void> {
    try {
      while (note.isUnsent) await this.save(note);
    } catch (error) {
      // Nothing is left to save of a new title whose note has gone.
      if (note.isUnsent && !this.refused.has(note)) throw error;
    }
  }

  dispose(): void {
    this.stopListening();
    for (const timer of this.timers.values()) clearTimeout(timer);
  }

  private plan(note: NoteRecord, delay: number): void {
    this.unplan(note);
    this.timers.set(
      note,
      setTimeout(() => void (note.isUnsent ? this.queue(note) : this.look(note)), delay),
    );
  }

  private unplan(note: NoteRecord): void {
    clearTimeout(this.timers.get(note));
    this.timers.delete(note);
  }

  /** Changes nothing on the service, so it needs no turn. */
  private async look(note: NoteRecord): Promise<void> {
    this.unplan(note);
    await this.needs.saver.save(note).catch(() => {});
    if (!this.timers.has(note)) this.lookLater(note);
  }

  private queue(note: NoteRecord): Promise<void> {
    const queued = this.queued.get(note) ?? this.turns.take(() => this.saveByItself(note));
    this.queued.set(note, queued);
    return queued;
  }

  private async saveByItself(note: NoteRecord): Promise<void> {
    this.queued.delete(note);
    try {
      await this.save(note);
    } catch (error) {
      if (this.refused.has(note)) this.needs.tell(messageOf(error));
      this.tellRisk();
    }
  }

  private tellRisk(): void {
    const { unsent, tell } = this.needs;
    const isAtRisk = !unsent.areKept;
    if (isAtRisk && !this.isRiskTold) tell(translate('本机磁盘也无法保存，现在退出会丢失刚写的内容'));
    this.isRiskTold = isAtRisk;
  }

  private async save(note: NoteRecord): Promise<void> {
    if (!isPending(note)) return;
    const { saver, onSaving, tell } = this.needs;
    this.unplan(note);
    if (note.isUnsent) onSaving(note);
    try {
      await saver.save(note);
      this.failures.delete(note);
      if (isPending(note) && !this.timers.has(note))
        this.plan(note, note.isUnsent ? pause : lookingPauseOf(note));
    } catch (error) {
      const failures = this.failures.get(note) ?? 0;
      this.failures.set(note, failures + 1);
      if (note.isUnsent && isRefusedText(error)) this.refused.add(note);
      else if (isPending(note)) this.plan(note, 1000 * retries[Math.min(failures, retries.length - 1)]!);
      // It only got a new title here, and somebody else has deleted it.
      else tell(messageOf(error));
      throw error;
    } finally {
      onSaving();
    }
  }
}

/** Too long, or something in it that the service doesn't keep. */
const isRefusedText = (error: unknown): boolean =>
  error instanceof NoteTooLongError || isRefusedAsNote(error);
