import { Delta } from 'quill';

/**
 * One change in the middle that makes one text of another, so that a cursor beside it stays. The package's own `diff`
 * needs minutes for two long texts that have little in common.
 */
export function changeBetween(before: Delta, after: Delta): Delta {
  const old = placesOf(before);
  const now = placesOf(after);
  const shorter = Math.min(old.length, now.length);
  let start = 0;
  while (start < shorter && old[start] === now[start]) start++;
  let end = 0;
  while (end < shorter - start && old.at(-1 - end) === now.at(-1 - end)) end++;
  return new Delta()
    .retain(start)
    .delete(old.length - start - end)
    .concat(after.slice(start, now.length - end))
    .chop();
}

/** What stands at each place, with its formats. */
const placesOf = ({ ops }: Delta): string[] =>
  ops.flatMap(({ insert, attributes = {} }) => {
    const formats = JSON.stringify(attributes, Object.keys(attributes).sort());
    return typeof insert === 'string'
      ? Array.from({ length: insert.length }, (_, place) => insert[place] + formats)
      : JSON.stringify(insert) + formats;
  });
