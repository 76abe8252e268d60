import { once } from 'node:events';
import { createServer, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { setTimeout as wait } from 'node:timers/promises';
import { signalAfter } from '../common/limit';
import { makeFailure } from '../common/wire/envelope';
import { CannotStart } from './CannotStart';
import type { Cloud } from './Cloud';
import { CloudRequest } from './CloudRequest';
import { answerControl } from './control/answerControl';
import type { Fault } from './control/Faults';
import { closed, flow } from './control/flow';
import { saidIn } from './control/manners';
import { spoilBody, spoilHead } from './control/spoilContent';
import type { Visit } from './control/Underway';
import { Refusal, refusalMessage } from './refusal';
import { type Answer, json, type Route, refuse } from './route';
import { tellProgress } from './tellProgress';

/** Tells other local clouds that this is one of them, and which: its value is the process id. */
const mark = 'x-harbel-cloud';

export class PortTakenError extends CannotStart {
  constructor(port: number) {
    super(`Another program uses port ${port}. End it, or choose another port with VD_CLOUD_PORT.`);
  }
}

/** On this machine only; port 0 takes a free one. */
export async function listen(port: number): Promise<{ server: Server; port: number }> {
  // A large block may take its time. And a connection that closes just when it is used again breaks a request, which on
  // a busy machine happens often after the usual five seconds.
  const server = createServer({ requestTimeout: 0, keepAliveTimeout: 60_000 });
  try {
    await once(server.listen(port, '127.0.0.1'), 'listening');
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'EADDRINUSE') throw new PortTakenError(port);
    throw new CannotStart(`Port ${port} can't be used. Choose another with VD_CLOUD_PORT.`);
  }
  return { server, port: (server.address() as AddressInfo).port };
}

/** The process id of the local cloud that listens there. */
export async function cloudAt(port: number): Promise<number | undefined> {
  try {
    const response = await fetch(`http://127.0.0.1:${port}/`, { signal: signalAfter(2000) });
    return Number(response.headers.get(mark)) || undefined;
  } catch {
    return undefined;
  }
}

/** Answers with the routes what the control doesn't spoil, and tells each request to the log. */
export function serve(server: Server, routes: Route[], cloud: Cloud, log: (line: string) => void): void {
  const { faults, underway, log: entries } = cloud.control;
  server.on('request', async (message, response) => {
    const started = Date.now();
    const request = new CloudRequest(message);
    if (request.path.startsWith('/control/')) {
      const answer = await guarded(request, () => answerControl(request, cloud));
      await send(response, answer, { request, socket: message.socket });
      return;
    }
    const found = faults.take(request);
    const fault: Fault | undefined = underway.isFull(found) ? { status: 503 } : found;
    const route = routeOf(routes, request);
    const isOpen = route?.isOpen === true;
    const entry = entries.add(request, fault, !isOpen);
    const visit: Visit = { request, fault, socket: message.socket };
    response.once('close', underway.add(visit));
    request.body = flow(message.iterator({ destroyOnReturn: false }), visit, bytes => {
      entry.received += bytes;
    });
    if (fault?.range === 'ignored') delete request.headers.range;

    const work = () => {
      const stopTelling = tellProgress(response, () => entry.received);
      return answerOf(route, request).finally(stopTelling);
    };
    const done = fault?.after && (await work());
    if (fault?.anyway) await request.takeIn().catch(() => {}); // it broke off on its way
    if (fault?.delayMs) await wait(fault.delayMs);
    while (fault?.held && visit.fault === fault && !message.socket.destroyed) await wait(10);
    const plain =
      spoiled(fault) ?? withFields(inManner(done ?? (await work()), request, cloud), fault?.fields);
    const answer = isOpen ? forAnyPage(plain) : plain;
    const { status = 200, code, unknown } = answer;
    Object.assign(entry, { status, code, unknown, ms: Date.now() - started });
    if (!isOpen) log(`${request.shown} ${status}`);
    if (fault?.hang) return;
    // The next request on this connection comes behind what nobody has read.
    message.resume();
    if (!status) response.destroy();
    else {
      await send(response, answer, visit, bytes => {
        entry.sent += bytes;
      });
    }
  });
}

function spoiled(fault: Fault | undefined): Answer | undefined {
  if (fault?.hang || fault?.drop) return { status: 0 };
  if (fault?.status) return refuse(fault.status, 'A fault was asked for.');
  if (fault?.retcode === undefined) return undefined;
  const { retcode, form } = fault;
  const msg = refusalMessage(retcode);
  const failure = form === 'rest' ? { retcode, msg } : makeFailure(retcode, msg, form);
  return { ...json(failure), code: retcode };
}

/** Clients know these by contract, to the letter. */
const exact = /^\/(upload|update-service)\//;

function inManner(answer: Answer, { path }: CloudRequest, { control: { manner } }: Cloud): Answer {
  return manner && isJson(answer) && !exact.test(path) ? changed(answer, saidIn(manner)) : answer;
}

const isJson = ({ headers }: Answer) => String(headers?.['content-type']).startsWith('application/json');

function withFields(answer: Answer, fields: Fault['fields']): Answer {
  if (!fields) return answer;
  return changed(answer, (name, value) => (Object.hasOwn(fields, name) ? fields[name] : value));
}

function changed(answer: Answer, change: (name: string, value: unknown) => unknown): Answer {
  if (typeof answer.body !== 'string') return answer;
  return { ...answer, body: JSON.stringify(JSON.parse(answer.body, change)) };
}

/** Without it a page can't tell that it was heard, and sends the same again. */
const forAnyPage = (answer: Answer): Answer => ({
  ...answer,
  headers: { ...answer.headers, 'access-control-allow-origin': '*' },
});

function routeOf(routes: Route[], { host, path, method: asked }: CloudRequest): Route | undefined {
  const method = asked === 'HEAD' ? 'GET' : asked;
  return routes.find(
    each =>
      each.host === host &&
      each.method === method &&
      (each.path.endsWith('/*') ? path.startsWith(each.path.slice(0, -1)) : path === each.path),
  );
}

async function answerOf(route: Route | undefined, request: CloudRequest): Promise<Answer> {
  if (!route) return refuse(404, 'Not found');
  // Our cookies travel with whatever a site in the person's browser sends. The client says "none" or nothing.
  const site = request.headers['sec-fetch-site'] ?? 'none';
  if (
    (route.method !== 'GET' || route.isAction) &&
    !route.isOpen &&
    !['none', 'same-origin'].includes(site)
  ) {
    return refuse(403, 'Only our own pages may ask.');
  }
  return guarded(request, () => route.run(request));
}

async function guarded(request: CloudRequest, run: () => Answer | Promise<Answer>): Promise<Answer> {
  try {
    return await run();
  } catch (error) {
    if (request.isBroken) return { status: 0 };
    if (error instanceof URIError) return refuse(400, 'This is no address.');
    if (error instanceof Refusal) return refuse(error.code === 1053 ? 413 : 403, error.message);
    console.error(`${request.shown} failed:`, error);
    return refuse(500, 'Failed');
  }
}

async function send(
  response: ServerResponse,
  answer: Answer,
  visit: Visit,
  count: (bytes: number) => void = () => {},
): Promise<void> {
  const { request, fault, socket } = visit;
  const { status = 200, headers, body = '' } = fault ? spoilHead(answer, fault) : answer;
  const isWhole = !(body instanceof Readable);
  const length = isWhole && { 'content-length': String(Buffer.byteLength(body)) };
  response.writeHead(status, { [mark]: String(process.pid), ...length, ...headers });
  if (request.method === 'HEAD') {
    if (!isWhole) body.destroy();
    response.end();
  } else if (isWhole && !fault) {
    count(Buffer.byteLength(body));
    response.end(body);
  } else {
    // A fault may let nothing else through.
    if (fault) response.flushHeaders();
    if (fault?.stall) await closed(socket);
    const source = isWhole ? Readable.from([Buffer.from(body)]) : body;
    const spoil = (bytes: AsyncIterable<Buffer>) =>
      flow(fault?.content && headers?.etag ? spoilBody(bytes, fault, status === 206) : bytes, visit, count);
    // A reader that goes away in the middle is no failure of ours.
    await pipeline(source, spoil, response).catch(() => response.destroy());
  }
}
