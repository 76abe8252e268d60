import type { ReactNode } from 'react';

/** Stands in a translated sentence for what is drawn in its place. */
export const slot = '\ufffc';

/** A sentence with something in it that is no plain text, wherever the language wants it. */
export function TextWith({ text, children }: { text: string; children: ReactNode }) {
  const [before, after] = text.split(slot);
  return (
    <>
      {before}
      {children}
      {after}
    </>
  );
}
