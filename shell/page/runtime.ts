import { pageRuntime } from '../messages';
import { Connection } from './connection';
import { FilePaths } from './filePaths';
import { forgetAddress } from './forgetAddress';
import { limitFrameRate } from './frameRate';
import { walkHistory } from './history';
import { makeTransport } from './hostTransport';
import { watchKeys } from './keys';
import { watchLateKeys } from './lateKeys';
import { Leaving } from './leaving';
import { guardNavigation, refuseDrops } from './navigation';
import type { PageTransport } from './transport';

/** Stands around this script when it is put into a document, before the document's own scripts. */
declare const place: { pagesFolder: string; transport?: PageTransport };

const connection = new Connection();
connection.tell({ kind: 'started' });
const leaving = new Leaving(connection);
watchKeys(connection);
const caughtUp = watchLateKeys(connection);
walkHistory();
guardNavigation(connection, leaving);
limitFrameRate(connection);
refuseDrops();

if (window === window.top) {
  const tellSize = () =>
    connection.tell({ kind: 'resized', size: { width: window.innerWidth, height: window.innerHeight } });
  window.addEventListener('resize', tellSize);
  window.addEventListener('load', tellSize);
}

// This only spares other documents the bridge: the host checks the sender of each call.
const isShownByHost = window === window.top || window.parent === window.top;
const isOwn = isShownByHost && location.href.startsWith(place.pagesFolder);
const files = isOwn ? new FilePaths(connection) : undefined;
if (files) place.transport = makeTransport(connection, files);

const isShellPage = window === window.top && location.protocol === 'file:';
const runtime = {
  receive: (piece: string, isLast: boolean) => connection.receive(piece, isLast),
  filesOf: (id: number) => files?.filesOf(id) ?? [],
  leave: () => caughtUp().then(() => leaving.leave()),
  reload: () => leaving.reload(),
  goTo: (url: string) => leaving.goTo(url),
  ...(isShellPage && { forgetAddress }),
};
Object.defineProperty(globalThis, pageRuntime, { value: runtime });
