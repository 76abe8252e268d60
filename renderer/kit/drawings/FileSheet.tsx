import type { ReactNode } from 'react';

/** The sheet with its wide corner that every kind of file is drawn on. */
export const Sheet = ({ colour, children }: { colour: string; children: ReactNode }) => (
  <>
    <path
      fill={`var(--vd-kind-${colour})`}
      d="M7 2h6.5A6.5 6.5 0 0 1 20 8.5V19a3 3 0 0 1-3 3H7a3 3 0 0 1-3-3V5a3 3 0 0 1 3-3z"
    />
    {children}
  </>
);

export const Folder = ({ children }: { children?: ReactNode }) => (
  <>
    <path
      fill="var(--vd-kind-folder-back)"
      d="M2 7a3 3 0 0 1 3-3h3.9a3 3 0 0 1 2.1.9L12.6 6.5H19a3 3 0 0 1 3 3V12H2z"
    />
    <path
      fill="var(--vd-kind-folder)"
      d="M2 9.8c3.6 0 4.4 1.7 10 1.7s6.4-1.7 10-1.7V17a3 3 0 0 1-3 3H5a3 3 0 0 1-3-3z"
    />
    {children}
  </>
);
