import type { ReactNode } from 'react';
import './Field.css';

interface FieldProps {
  label: ReactNode;
  /** Several controls in place of one; they have names of their own. */
  isGroup?: boolean;
  children: ReactNode;
}

/** A control of a form below its name. */
export function Field({ label, isGroup, children }: FieldProps) {
  const Frame = isGroup ? 'div' : 'label';
  return (
    <Frame className="lu-field">
      {label}
      {children}
    </Frame>
  );
}
