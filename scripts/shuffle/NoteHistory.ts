import type { NoteClient } from '../../cloud/client/NoteClient';
import type { LoggedRequest } from '../../cloud/control/RequestLog';
import type { NoteWriter, Turn } from './NoteWriter';

interface Version {
  id: string;
  time: number;
  words: string[];
}

/** In milliseconds: whoever saves so soon after somebody else can't have seen their words. */
const blink = 1000;
/** In milliseconds: what was written may wait so long for its next save. */
const longestPause = 60_000;

/** What the service had in the notes at each time. */
export class NoteHistory {
  private readonly versions: Version[] = [];
  private readonly times = new Map<string, number>();

  constructor(private readonly notes: NoteClient) {}

  /** Takes down what has changed. Answers what each note has now. */
  async look(): Promise<Version[]> {
    const listed = await this.notes.list();
    for (const { note_id: id, note_mtime } of listed) {
      if (this.times.get(id) === note_mtime) continue;
      const { body, note_mtime: time } = await this.notes.get(id);
      this.times.set(id, time);
      this.versions.push({ id, time, words: body.match(/[ab]\d+\./g) ?? [] });
    }
    return listed.map(({ note_id }) => this.versions.findLast(({ id }) => id === note_id)!);
  }

  /** What is otherwise than it must be, and what no client could have kept. */
  async findings(writers: NoteWriter[]): Promise<{ wrong: string[]; overtaken: string[] }> {
    const now = await this.look();
    const kept = new Set(now.flatMap(({ words }) => words));
    const lost = writers.flatMap(({ words }) => [...words.keys()]).filter(word => !kept.has(word));
    const saves = lost.length ? await this.saves() : [];
    const overtaken = lost.filter(word => this.isOvertaken(word, saves));
    const holds = (note: Version, other: Version) => other.words.every(word => note.words.includes(word));
    const turns = writers.flatMap(writer => writer.turns);
    const begun = new Set(turns.map(({ note }) => note)).size;
    const conflicts = turns.filter(turn => turns.some(other => isConflict(turn, other))).length;
    const wrong = [
      ...lost.filter(word => !overtaken.includes(word)).map(word => `${word} is lost`),
      ...now
        .filter(({ words }) => new Set(words).size < words.length)
        .map(({ words }) => `A note has words twice: ${words.join(' ')}`),
      ...now
        .filter(note => now.some(other => other !== note && holds(other, note)))
        .map(({ words }) => `Another note has all of ${words.join(' ')}`),
      ...(now.length > begun + conflicts
        ? [`${now.length} notes came of ${begun} and ${conflicts} conflicts`]
        : []),
    ];
    return { wrong, overtaken };
  }

  /** The text that replaced it was on its way before, or came in the same moment. */
  private isOvertaken(word: string, saves: LoggedRequest[]): boolean {
    const first = this.versions.find(({ words }) => words.includes(word));
    const last = this.versions.findLast(({ words }) => words.includes(word));
    const next = this.versions.find(({ id, time }) => id === last?.id && time > last.time);
    if (!first || !next) return false;
    const replacing = saves.find(({ time, ms = 0 }) => Math.abs(time + ms - next.time) < blink / 5);
    return next.time - first.time < blink || (replacing !== undefined && replacing.time < first.time);
  }

  private async saves(): Promise<LoggedRequest[]> {
    const log = (await this.notes.user.control('GET', 'log')) as LoggedRequest[];
    return log.filter(({ command }) => command === 'harbelNote/NoteModify');
  }
}

/** The second one of two who write in a note before either of them can have seen the other's words. */
const isConflict = (turn: Turn, other: Turn) =>
  other.note === turn.note &&
  other.writer !== turn.writer &&
  other.from <= turn.from &&
  turn.from < other.until + longestPause;
