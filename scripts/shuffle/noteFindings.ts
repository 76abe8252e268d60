import type { NoteClient } from '../../cloud/client/NoteClient';
import type { NoteWriter, Turn } from './NoteWriter';

/** In milliseconds: what was written may wait so long for its next save. */
const longestPause = 60_000;

/** What is otherwise in the notes than it must be. */
export async function noteFindings(notes: NoteClient, writers: NoteWriter[]): Promise<string[]> {
  const all = await Promise.all((await notes.list()).map(({ note_id }) => notes.get(note_id)));
  const now: string[][] = all.map(({ body }) => body.match(/[ab]\d+\./g) ?? []);
  const kept = new Set(now.flat());
  const turns = writers.flatMap(writer => writer.turns);
  const begun = new Set(turns.map(({ note }) => note)).size;
  const conflicts = turns.filter(turn => turns.some(other => isConflict(turn, other))).length;
  return [
    ...writers
      .flatMap(({ words }) => [...words.keys()])
      .filter(word => !kept.has(word))
      .map(word => `${word} is lost`),
    ...now
      .filter(words => new Set(words).size < words.length)
      .map(words => `A note has words twice: ${words.join(' ')}`),
    ...now
      .filter(
        words =>
          words.length && now.some(other => other !== words && words.every(word => other.includes(word))),
      )
      .map(words => `Another note has all of ${words.join(' ')}`),
    ...(now.length > begun + conflicts
      ? [`${now.length} notes came of ${begun} and ${conflicts} conflicts`]
      : []),
  ];
}

/** The second one of two who write in a note before either of them can have seen the other's words. */
const isConflict = (turn: Turn, other: Turn) =>
  other.note === turn.note &&
  other.writer !== turn.writer &&
  other.from <= turn.from &&
  turn.from < other.until + longestPause;
