import type { ReactNode } from 'react';

export const Field = ({ label, children }: { label: string; children: ReactNode }) => (
  // biome-ignore lint/a11y/noLabelWithoutControl: the field comes with the children
  <label className="proxy-field">
    {label}
    {children}
  </label>
);
