import { ChangeSet, type Text } from '@codemirror/state';

/** One change in the middle that makes one text of another, so that a cursor beside it stays. */
export function changeBetween(before: Text, after: Text): ChangeSet {
  const [old, now] = [before.toString(), after.toString()];
  const shorter = Math.min(old.length, now.length);
  let start = 0;
  while (start < shorter && old[start] === now[start]) start++;
  let end = 0;
  while (end < shorter - start && old.at(-1 - end) === now.at(-1 - end)) end++;
  const change = { from: start, to: old.length - end, insert: now.slice(start, now.length - end) };
  return ChangeSet.of(old === now ? [] : change, old.length);
}
