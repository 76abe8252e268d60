import type { ReactNode } from 'react';
import { EmptyState, ShortcutPicture } from '../../kit';

interface SafeBoxGuideProps {
  title: string;
  hint: string;
  /** What leads on. */
  children: ReactNode;
}

/** What stands before an open safe box. */
export const SafeBoxGuide = ({ title, hint, children }: SafeBoxGuideProps) => (
  <EmptyState
    isPage
    picture={<ShortcutPicture place="safe" size={96} />}
    title={title}
    hint={hint}
    action={children}
  />
);
