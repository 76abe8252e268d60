import { readFileSync } from 'node:fs';
import { pathToFileURL } from 'node:url';
import { evaluate } from './evaluate';
import type { Session } from './protocol';

// The window manager shows the title and the icon of a window's page as the window's own.

export function setLook(session: Session, title: string, background: string): Promise<void> {
  return run(
    session,
    `(title, background) => {
      document.title = title;
      document.documentElement.style.background = background;
    }`,
    title,
    background,
  );
}

export function setTitle(session: Session, title: string): Promise<void> {
  return run(session, 'title => { document.title = title }', title);
}

export function setZoom(session: Session, factor: number): Promise<void> {
  return run(session, 'factor => { document.documentElement.style.zoom = factor }', factor);
}

/** The path of a PNG file. A page that brings an icon of its own keeps it. */
export function showIcon(session: Session, icon: string, isFile: boolean): Promise<void> {
  const add = `href => {
    if (document.querySelector('link[rel~=icon]')) return;
    document.head.append(Object.assign(document.createElement('link'), { rel: 'icon', href }));
  }`;
  // Pages from the web may not load a local file.
  const data = () => `data:image/png;base64,${readFileSync(icon).toString('base64')}`;
  return run(session, add, isFile ? pathToFileURL(icon).href : data());
}

function run(session: Session, code: string, ...args: (string | number)[]): Promise<void> {
  return evaluate(session, `(${code})(...${JSON.stringify(args)})`);
}
