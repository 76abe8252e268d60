import type { Fields } from '../../../../../common/isRecord';
import { selectorName } from '../../core/texts';
import type { BlankScreenOptions } from '../blankScreen';
import { cssPath } from './samplePoints';

export interface MostSeen {
  count: number;
  fields: Fields;
}

/** A page that shows nothing but one of these is not blank. */
const pictures = ['canvas', 'img', 'svg', 'iframe'];

function counted<Seen>(seen: readonly Seen[]): [Seen, number][] {
  const counts = new Map<Seen, number>();
  for (const each of seen) counts.set(each, (counts.get(each) ?? 0) + 1);
  return [...counts].sort((one, other) => other[1] - one[1]);
}

/** The element that is on top at most points. */
export function mostSeenElement(stacks: readonly Element[][]): MostSeen | undefined {
  const tops = stacks.flatMap(([top]) => (top && !pictures.includes(selectorName(top)) ? [top] : []));
  const [most] = counted(tops);
  if (!most) return undefined;
  const [element, count] = most;
  return {
    count,
    fields: { maximumSamePointer: { [cssPath(element)]: { point: selectorName(element), count } } },
  };
}

/** The elements that lie one on the other at most points. */
export function mostSeenChain(
  stacks: readonly Element[][],
  { samePointDepth }: BlankScreenOptions,
): MostSeen | undefined {
  const chains = counted(stacks.map(stack => stack.slice(0, samePointDepth).map(selectorName).join(' < ')));
  const [most] = chains;
  if (!most || pictures.some(name => most[0].startsWith(name))) return undefined;
  const [chain, count] = most;
  return {
    count,
    fields: { maximumSamePointer: { [chain]: count }, samePointerMap: Object.fromEntries(chains) },
  };
}
