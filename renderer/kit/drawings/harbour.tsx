/*
 * Draws one harbour scene for two states of a list, which differ only in what is passed in as the
 * boat. The water is painted after the boat and so covers its lower part.
 */
import { type ReactNode, useId } from 'react';
import { Drawing } from './Drawing';
import { WavePattern } from './WavePattern';

/**
 * Reaches from y 46 down to 66, while the first ripples rise to 72 - 12 = 60, so the bottom lies
 * in the water.
 */
const boat = 'M64 46h40a20 20 0 0 1-40 0z';

/**
 * Rows alternate between a wave in the middle of the 24 wide tile and halves at its edges.
 */
const ripples = [72, 79, 86, 93, 100, 107].map((y, row) => ({
  y,
  at: row % 2 ? [0, 24] : [12],
  crest: 'var(--vd-sheet)',
  trough: 'var(--vd-accent-soft)',
}));

function Harbour({ children }: { children: ReactNode }) {
  const water = useId();
  return (
    <Drawing viewBox="0 0 168 104" width={168} height={104}>
      <defs>
        <WavePattern id={water} width={24} height={104} radii={[12, 11, 8, 7]} rows={ripples} />
      </defs>
      <path
        fill="var(--vd-kind-folder-back)"
        d="M46 26a6 6 0 0 1 12 0v50H46zM110 26a6 6 0 0 1 12 0v50h-12z"
      />
      {children}
      <path fill={`url(#${water})`} d="M0 0h168v72c-20 16-48 24-84 24S20 88 0 72z" />
    </Drawing>
  );
}

/** An empty list: the boat waits in the harbour. */
export const EmptyStateIcon = () => (
  <Harbour>
    <path fill="var(--vd-lamp)" d={boat} />
  </Harbour>
);

/** A list that couldn't be loaded: the boat is missing. */
export const LoadErrorIcon = () => (
  <Harbour>
    <path
      fill="none"
      stroke="var(--vd-line-strong)"
      strokeWidth={2}
      strokeDasharray="4 4"
      strokeLinecap="round"
      d={boat}
    />
  </Harbour>
);
