/*
 * Paints a tiled wave pattern through a mask, whose gradient lets nothing through at the left edge
 * and everything from 80% of the width, x = 96.
 */
import { useId } from 'react';
import { Drawing } from './Drawing';
import { WavePattern } from './WavePattern';

/**
 * In a tile 40 wide, the middle row has half a wave at each edge, so it is offset against the
 * other two.
 */
const swell = [44, 56, 68].map((y, row) => ({
  y,
  at: row % 2 ? [0, 40] : [20],
  crest: 'var(--vd-line)',
  trough: 'var(--vd-well)',
}));

/** The waves in the lower right corner of a card, fading to the left. */
export function CardWaves() {
  // Ids count for the whole page, so each card needs its own.
  const id = useId();
  return (
    <Drawing viewBox="0 0 120 56" width={120} height={56}>
      <defs>
        <WavePattern id={`${id}swell`} width={40} height={56} radii={[20, 19, 13, 12]} rows={swell} />
        <linearGradient id={`${id}fade`}>
          <stop stopColor="#fff" stopOpacity={0} />
          <stop offset={0.8} stopColor="#fff" />
        </linearGradient>
        <mask id={`${id}right`}>
          <rect width={120} height={56} fill={`url(#${id}fade)`} />
        </mask>
      </defs>
      <rect width={120} height={56} fill={`url(#${id}swell)`} mask={`url(#${id}right)`} />
    </Drawing>
  );
}
