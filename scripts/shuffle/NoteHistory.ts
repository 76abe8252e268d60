import type { NoteClient } from '../../cloud/client/NoteClient';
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

  /** What is otherwise than it must be. */
  async findings(writers: NoteWriter[]): Promise<string[]> {
    const now = await this.look();
    const kept = new Set(now.flatMap(({ words }) => words));
    const written = writers.flatMap(({ words }) => [...words.keys()]);
    const holds = (note: Version, other: Version) => other.words.every(word => note.words.includes(word));
    const turns = writers.flatMap(writer => writer.turns);
    const begun = new Set(turns.map(({ note }) => note)).size;
    const conflicts = turns.filter(turn => turns.some(other => isConflict(turn, other))).length;
    return [
      ...written.filter(word => !kept.has(word)).flatMap(word => this.fateOf(word) ?? []),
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
  }

  /** Why no note has it any more. Nothing when it can't be otherwise. */
  private fateOf(word: string): string | undefined {
    const last = this.versions.findLast(({ words }) => words.includes(word));
    if (!last) return `${word} has never come to the service`;
    const next = this.versions.find(({ id, time }) => id === last.id && time > last.time)!;
    const first = this.versions.find(({ id, words }) => id === last.id && words.includes(word))!;
    if (next.time - first.time < blink) return undefined;
    const when = new Date(next.time).toLocaleTimeString();
    return `${word} was there for ${next.time - first.time} ms, until ${next.words.at(-1)} came at ${when}`;
  }
}

/** The second one of two who write in a note before either of them can have seen the other's words. */
const isConflict = (turn: Turn, other: Turn) =>
  other.note === turn.note &&
  other.writer !== turn.writer &&
  other.from <= turn.from &&
  turn.from < other.until + longestPause;
