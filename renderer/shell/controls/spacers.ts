import type { CSSProperties } from 'react';
import './spacers.css';

/** The empty space in place of the rows that a long list doesn't draw, as `useVirtualWindow` tells it. */
export interface Spacers {
  topSpacer: number;
  bottomSpacer: number;
}

export const spacerStyle = ({ topSpacer, bottomSpacer }: Spacers = { topSpacer: 0, bottomSpacer: 0 }) =>
  ({ '--rows-above': `${topSpacer}px`, '--rows-below': `${bottomSpacer}px` }) as CSSProperties;
