import diff from 'fast-diff';

/** What stands at each place of a text. */
type Places = readonly string[];

/** What stands between two places makes way for what the new text has between two of its own. */
interface Change {
  from: number;
  to: number;
  newFrom: number;
  newTo: number;
}

const isLineEnd = (place: string) => place.startsWith('\n');
const isWordEnd = (place: string) => /^[\s\p{P}]/u.test(place);
/** More would take too long where two texts have little in common. */
const mostPieces = 1000;

/**
 * What makes one text of another. Words that both have stay, in long changes at least lines, and with them the cursor and
 * what is typed there.
 */
export function changesBetween(old: Places, now: Places): Change[] {
  let { start, end } = sharedEnds(old, now);
  while (start && !isLineEnd(old[start - 1]!)) start--;
  while (end && !isLineEnd(old.at(-end)!)) end--;
  const [gone, come] = [old.slice(start, old.length - end), now.slice(start, now.length - end)];

  const changes: Change[] = [];
  let [place, newPlace] = [start, start];
  for (const [part, newPart] of pairsOf(gone, come)) {
    const shared = sharedEnds(part, newPart);
    const [from, newFrom] = [place + shared.start, newPlace + shared.start];
    [place, newPlace] = [place + part.length, newPlace + newPart.length];
    const [to, newTo] = [place - shared.end, newPlace - shared.end];
    if (from < to || newFrom < newTo) changes.push({ from, to, newFrom, newTo });
  }
  return changes;
}

function sharedEnds(old: Places, now: Places): { start: number; end: number } {
  const shorter = Math.min(old.length, now.length);
  let start = 0;
  while (start < shorter && old[start] === now[start]) start++;
  let end = 0;
  while (end < shorter - start && old.at(-1 - end) === now.at(-1 - end)) end++;
  return { start, end };
}

/** Both texts in parts, side by side. */
function pairsOf(old: Places, now: Places): [Places, Places][] {
  for (const isEnd of [isWordEnd, isLineEnd]) {
    const [gone, come] = [piecesOf(old, isEnd), piecesOf(now, isEnd)];
    if (gone && come) return matched(gone, come);
  }
  return [[old, now]];
}

function matched(gone: Places[], come: Places[]): [Places, Places][] {
  const signs = new Map<string, string>();
  const signOf = (piece: Places) => {
    const text = piece.join('');
    const sign = signs.get(text) ?? String.fromCharCode(signs.size);
    signs.set(text, sign);
    return sign;
  };
  const pairs: [Places, Places][] = [];
  for (const [kind, { length }] of diff(gone.map(signOf).join(''), come.map(signOf).join(''))) {
    const part = kind === diff.INSERT ? [] : gone.splice(0, length).flat();
    const newPart = kind === diff.DELETE ? [] : come.splice(0, length).flat();
    const last = pairs.at(-1);
    if (!part.length && last && !last[1].length) last[1] = newPart;
    else pairs.push([part, newPart]);
  }
  return pairs;
}

/** What ends a piece stands alone, so that the last word of a text is the same one with more behind it. */
function piecesOf(places: Places, isEnd: (place: string) => boolean): Places[] | undefined {
  const pieces: string[][] = [[]];
  for (const place of places) {
    if (isEnd(place)) pieces.push([place], []);
    else pieces.at(-1)!.push(place);
    if (pieces.length > mostPieces) return undefined;
  }
  return pieces;
}
