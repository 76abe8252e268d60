import type { Watched } from './frameWatch';

export interface Figures {
  ms?: number;
  /** What the bare web API needed for the same, or whatever else it is compared with. */
  bare?: number;
  /** The one that showed it, counted from the click or key. */
  frame?: number;
  /** Of the frames meanwhile, in milliseconds. */
  longest?: number;
}

const heads = ['ms', 'bare ms', 'ratio', 'frame', 'longest'];
const line = (what: string, columns: string[], goal: string) =>
  console.log(`${what.padEnd(48)}${columns.map(text => text.padStart(8)).join('')}   ${goal}`);

export const printHeads = (title: string) => line(`\n— ${title}`, heads, 'goal');

export function print(what: string, goal: string, { ms, bare, frame, longest }: Figures): void {
  const ratio = ms !== undefined && bare !== undefined ? (ms / bare).toFixed(2) : '';
  const [time, bareTime, place, gap] = [ms, bare, frame, longest].map(value => value?.toFixed(0) ?? '');
  line(what, [time!, bareTime!, ratio, place!, gap!], goal);
}

/** So much of the sorted values lies before the answer. */
export const quantile = (values: number[], part: number): number =>
  values.toSorted((a, b) => a - b)[Math.floor(values.length * part)] ?? NaN;

export const median = (values: number[]) => quantile(values, 0.5);

export const framesOf = (runs: Watched[]) => runs.flatMap(({ frames }) => frames);
export const longestOf = (...runs: Watched[]) => Math.max(...framesOf(runs));
