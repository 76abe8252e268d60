import type { ReactNode } from 'react';

interface DrawingProps {
  viewBox: string;
  width: number;
  height: number;
  /** What the drawing says to those who don't see it; without one it is mere decoration. */
  label?: string;
  className?: string;
  children: ReactNode;
}

export const Drawing = ({ viewBox, width, height, label, className, children }: DrawingProps) => (
  <svg
    className={className}
    viewBox={viewBox}
    width={width}
    height={height}
    role={label && 'img'}
    aria-label={label}
    aria-hidden={!label}
  >
    {children}
  </svg>
);
