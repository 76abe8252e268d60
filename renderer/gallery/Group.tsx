import type { ReactNode } from 'react';

export const Group = ({ title, children }: { title: string; children: ReactNode }) => (
  <section className="gallery__group">
    <h2>{title}</h2>
    {children}
  </section>
);
