import path from 'node:path';
import { rowTells } from '../rowTells';
import type { Content, Contents } from './Contents';
import type { Person } from './Person';
import type { Removal, Wish } from './Wish';

/** What a person is told of what isn't in the cloud. */
export interface Told {
  rows: string[];
  /** The names of documents whose edits are kept on the machine. */
  copies: string[];
}

/** Failures that another try mends once all is well. */
const passing = [
  'task/interrupted',
  'task/never-begun',
  'network/failed',
  'network/offline',
  'service/busy',
  'service/failed',
  'service/refused',
  'upload/bad-answer',
  'upload/no-channel',
  'upload/stalled',
  'upload/timed-out',
  'edit/later',
] as const;

/** The short names of all that were written, by their hashes. */
type Texts = ReadonlyMap<string, string>;

export const timeOf = (time: number) => new Date(time).toTimeString().slice(0, 8);

/** Texts that went from the cloud though nobody who did it can have seen them. */
export function lossesIn(contents: Contents, people: Person[], texts: Texts): string[] {
  const wishes = people.flatMap(person => person.wishes);
  const removals = people.flatMap(person => person.removals);
  return contents.all
    .filter(
      content =>
        content.until &&
        texts.has(content.text) &&
        !contents.present(content.text).length &&
        !isCopy(content, contents) &&
        !(content.next
          ? wishes.some(wish => mayReplace(wish, content, contents, wishes))
          : removals.some(removal => mayDelete(removal, content, contents))),
    )
    .map(({ text, from, until, next, last }) => {
      const how = next ? `replaced by ${texts.get(next)}` : 'deleted for good';
      return `${texts.get(text)} is lost: in ${last.name} since ${timeOf(from)}, ${how} at ${timeOf(until!)}`;
    });
}

/** Another file had the text already: its own end tells whether it is lost. */
const isCopy = ({ text, key, from }: Content, contents: Contents) =>
  contents.all.some(
    other =>
      other.text === text && other.key !== key && other.from <= from && (other.until ?? Infinity) > from,
  );

function mayReplace(wish: Wish, content: Content, contents: Contents, wishes: Wish[]): boolean {
  const { texts, person, asked, triedAgain, read, folder } = wish;
  if (!texts.includes(content.next!)) return false;
  const arrival = contents.firstOf(texts, wish.from)?.from ?? Infinity;
  const isOwn = wishes.some(
    other => other.person === person && other.from <= wish.from && other.texts.includes(content.text),
  );
  return (
    isOwn ||
    asked.some(at => at < arrival && contents.wasThere(content, at, folder)) ||
    triedAgain.some(at => contents.wasThere(content, at)) ||
    read.some(({ at, text }) => text === content.text && content.from <= at)
  );
}

function mayDelete({ at, name }: Removal, content: Content, contents: Contents): boolean {
  const top = contents.topAt(content, at);
  return at <= content.until! && top !== undefined && (name ? top.name === name : top.binned_with !== null);
}

/** What somebody wants to be there and isn't, and nothing says so. */
export function missingIn(
  contents: Contents,
  { wishes }: Person,
  { rows, copies }: Told,
  known: Texts,
): string[] {
  return wishes
    .filter(wish => {
      const text = wish.texts.at(-1);
      const hasCome = contents.all.some(
        content => content.text === text && (content.until ?? Infinity) > wish.writtenAt,
      );
      const isKept = wish.isDocument && copies.some(copy => isOf(wish, copy));
      return text && !wish.isLoose && !hasCome && !isKept && !rows.some(row => isRowOf(wish, row));
    })
    .map(
      ({ texts, names, writtenAt }) =>
        `${known.get(texts.at(-1)!)} never came, of ${names.join('/')} at ${timeOf(writtenAt)}, and nothing says so`,
    );
}

/** A file that was put beside another has a number. */
const isOf = ({ names }: Wish, text: string) =>
  names.some(name => text.includes(name.replace(/\.txt$/, '').replace(/\(\d+\)$/, '')));

/** Of a folder, and of what is larger, the row tells no exact size. */
const isRowOf = (wish: Wish, row: string) =>
  isOf(wish, row) &&
  (!row.includes(' B (') || wish.sizes.some(size => size > 1000 || row.includes(`${size} B (`)));

/** Rows that don't go on though all is well and everything was started. */
export const stuckIn = ({ name }: Person, { rows }: Told): string[] =>
  rows
    .filter(row => row.includes('已暂停') || rowTells(row, ...passing))
    .map(row => `${name} has a row that stands still: ${row}`);

/** Texts that are there more often than anybody has wanted. */
export function doublesIn(contents: Contents, people: Person[], texts: Texts): string[] {
  const wishes = people.flatMap(person => person.wishes);
  return [...texts]
    .map(([text, name]) => ({
      name,
      files: contents.present(text),
      wanted: wishes.filter(({ texts }) => texts.includes(text)).length,
    }))
    .filter(({ files, wanted }) => files.length > Math.max(1, wanted))
    .map(
      ({ name, files }) =>
        `${name} is there ${files.length} times: ${files.map(({ last }) => last.name).join(', ')}`,
    );
}

/** Folders whose files have come into several, though the first one was there all the time. */
export function partedIn(contents: Contents, people: Person[], texts: Texts): string[] {
  const wishes = people.flatMap(person => person.wishes).filter(({ folder }) => folder);
  const places = new Set(wishes.map(({ file }) => path.dirname(file)));
  return [...places].flatMap(place => {
    const together = wishes.filter(({ file }) => path.dirname(file) === place);
    const come = together
      .flatMap(wish => contents.firstOf(wish.texts, wish.from) ?? [])
      .toSorted((a, b) => a.from - b.from);
    const other = come.find(
      ({ parent, from }) => parent !== come[0]!.parent && isOpen(contents, come[0]!, from),
    );
    if (!other) return [];
    const count = come.filter(({ parent }) => parent === other.parent).length;
    const name = `${texts.get(other.text)} at ${timeOf(other.from)}`;
    return `${count} of ${come.length} files of ${together[0]!.folder} came into another folder, first ${name}`;
  });
}

/** Whether others could come into its folder all the time until then. */
const isOpen = (contents: Contents, { parent }: Content, until: number) =>
  !contents.changes.some(
    ({ key, time, binned_with, in_safe_box, is_gone }) =>
      key === parent && time <= until && (binned_with || in_safe_box || is_gone),
  );
