import type { MouseEvent, ReactNode } from 'react';
import { openInBrowser } from '../kit/message/openInBrowser';

/** Opens a document of the product's site in the system's browser, and never in this window. */
export function LegalLink({ path, children }: { path: string; children: ReactNode }) {
  const address = vdBuild.siteAddress + path;
  const open = (event: MouseEvent) => {
    event.preventDefault();
    void openInBrowser(() => vdBridge.shell.openExternal(address));
  };
  return (
    <a href={address} onClick={open}>
      {children}
    </a>
  );
}
