import type { CardBlock } from './marqueeGeometry';

interface KnownOfCards extends Pick<CardBlock, 'count' | 'columns' | 'rowPitch'> {
  /** The first one that is drawn, which begins a row. */
  startIndex: number;
}

/** Where all rows or cards of a list stand, as the drawn ones tell it. */
export function measureCards(list: HTMLElement, known: KnownOfCards): CardBlock | undefined {
  const [first, second] = list.querySelectorAll<HTMLElement>('[data-row-id]');
  if (!first) return undefined;
  const { startIndex, ...rest } = known;
  const { offsetLeft: left, offsetTop, offsetWidth: width, offsetHeight: height } = first;
  return {
    ...rest,
    left,
    top: offsetTop - (startIndex / known.columns) * known.rowPitch,
    width,
    height,
    columnPitch: (known.columns > 1 && second && second.offsetLeft - left) || width,
  };
}
