import type { ReactNode } from 'react';

export const AppShell = ({ children }: { children: ReactNode }) => children;
