import { once } from 'node:events';
import { createServer, type IncomingMessage } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Answer, Route } from './route';

/** Tells a second cloud on the same port that this is one of ours. */
const mark = 'x-harbel-cloud';

export interface RunningCloud {
  port: number;
  stop(): void;
}

/**
 * Listens on this machine only; port 0 takes a free one. When another local cloud already answers on the port, that
 * one is used and not ended.
 */
export async function startCloud(
  routes: Route[],
  port: number,
  log: (line: string) => void,
): Promise<RunningCloud> {
  const server = createServer(async (request, response) => {
    const { host, path } = addressOf(request);
    const { status = 200, headers, body } = await answer(routes, host, path, request);
    response.writeHead(status, { [mark]: '1', ...headers }).end(body);
    log(`${request.method} ${host}${path} ${status}`);
  });
  try {
    await once(server.listen(port, '127.0.0.1'), 'listening');
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EADDRINUSE') throw error;
    if (!(await isOurs(port))) throw new PortTakenError(port);
    return { port, stop() {} };
  }
  return {
    port: (server.address() as AddressInfo).port,
    stop() {
      server.close();
      server.closeAllConnections();
    },
  };
}

export class PortTakenError extends Error {
  constructor(port: number) {
    super(`Another program uses port ${port}. End it, or choose another port with VD_CLOUD_PORT.`);
  }
}

async function isOurs(port: number): Promise<boolean> {
  try {
    const response = await fetch(`http://127.0.0.1:${port}/`, { signal: AbortSignal.timeout(2000) });
    return response.headers.get(mark) === '1';
  } catch {
    return false;
  }
}

/** Without the query: sign-in addresses carry secrets there, and the path is logged. */
function addressOf(request: IncomingMessage): { host: string; path: string } {
  const host = (request.headers.host ?? '').replace(/:\d+$/, '').toLowerCase();
  return {
    host: host === '127.0.0.1' ? 'www.harbel.localhost' : host,
    path: (request.url ?? '/').replace(/\?.*/s, ''),
  };
}

async function answer(
  routes: Route[],
  host: string,
  path: string,
  request: IncomingMessage,
): Promise<Answer> {
  const route = routes.find(
    each => each.host === host && each.path === path && each.method === request.method,
  );
  if (!route) return { status: 404, body: 'Not found' };
  try {
    return await route.run(request);
  } catch (error) {
    console.error(`${request.method} ${host}${path} failed:`, error);
    return { status: 500, body: 'Failed' };
  }
}
