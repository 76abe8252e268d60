// The pretend internet: name servers, the product, pages of others and a proxy. Runs in a namespace of its own, and
// reads before each answer what is to be wrong.
import { createSocket } from 'node:dgram';
import { readFileSync } from 'node:fs';
import { createServer, type RequestListener } from 'node:http';
import { createServer as createSecureServer } from 'node:https';
import { connect, createServer as createPlainServer, isIPv6, type Server, type Socket } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';
import { answerNameQuestion } from '../../cloud/outside/answerNameQuestion';
import { type CertificateName, certificateNames, filesOf } from './certificates';
import { addresses, addresses6, ports, proxyLogin } from './places';

export interface InternetFaults {
  certificate?: CertificateName;
  /** Nothing newer than TLS 1.1. */
  oldProtocol?: boolean;
  clockAheadMs?: number;
  firstByteMs?: number;
  status?: number;
  /** Where its page has gone. */
  location?: string;
  /** The answer's body comes a letter a second. */
  trickles?: boolean;
  /** It takes requests and answers none. */
  hangsUp?: boolean;
  proxyWantsSignIn?: boolean;
  /** Of the home's name server. */
  namesLateMs?: number;
  /** What the home's name server says of every name. */
  liedAddress?: string;
  /** A name that no server knows. */
  unknownName?: string;
}

const [folder = ''] = process.argv.slice(2);
const faults = (): InternetFaults => JSON.parse(readFileSync(`${folder}/faults.json`, 'utf8'));

function findName(name: string, family: 4 | 6, isOfHome: boolean): string[] | undefined {
  const { liedAddress, unknownName } = faults();
  const [, domain] = /(harbel|outside)\.test$/.exec(name) ?? [];
  if (!domain || name === unknownName) return undefined;
  if (isOfHome && liedAddress) return family === 4 ? [liedAddress] : [];
  if (domain === 'outside') return [family === 4 ? addresses.outside : addresses6.outside];
  return [family === 4 ? addresses.product : addresses6.product];
}

for (const [index, address] of [...addresses.names, addresses6.names].entries()) {
  const socket = createSocket(isIPv6(address) ? 'udp6' : 'udp4');
  socket.on('message', async (question, { address: asker, port }) => {
    if (index === 0) await wait(faults().namesLateMs ?? 0);
    const answer = answerNameQuestion(question, (name, family) => findName(name, family, index === 0));
    socket.send(answer, port, asker);
  });
  socket.bind(53, address);
}

const answerAsProduct: RequestListener = async ({ url }, response) => {
  const { clockAheadMs = 0, firstByteMs = 0, location, trickles, hangsUp, ...others } = faults();
  const status = location?.endsWith(url!) && url !== '/' ? 200 : (others.status ?? 200);
  await wait(firstByteMs);
  if (hangsUp) {
    response.destroy();
    return;
  }
  const date = new Date(Date.now() + clockAheadMs).toUTCString();
  const headers = { date, server: 'netlab', 'content-type': 'text/plain', ...(location && { location }) };
  response.writeHead(status, headers);
  if (trickles) {
    for (let letter = 0; letter < 60 && !response.destroyed; letter++) {
      response.write('H');
      await wait(1000);
    }
  }
  response.end('Harbel');
};

const answerAsPortal: RequestListener = ({ headers }, response) => {
  response.end(headers.host === 'first.outside.test' ? 'Success' : 'Microsoft Connect Test');
};

/** One for each certificate, and one for each that speaks old protocols alone. */
const secureServers = new Map<string, Server>();
for (const name of certificateNames)
  for (const isOld of [false, true]) {
    const { key, cert } = filesOf(folder, name);
    const old = { minVersion: 'TLSv1', maxVersion: 'TLSv1.1', ciphers: 'DEFAULT@SECLEVEL=0' } as const;
    const files = { key: readFileSync(key), cert: readFileSync(cert) };
    secureServers.set(
      `${name} ${isOld}`,
      createSecureServer({ ...files, ...(isOld && old) }, answerAsProduct),
    );
  }

const takeSecure = (socket: Socket) => {
  const { certificate = 'good', oldProtocol = false } = faults();
  if (socket.localAddress?.endsWith(addresses.stranger)) {
    secureServers.get('otherName false')!.emit('connection', socket);
    return;
  }
  secureServers.get(`${certificate} ${oldProtocol}`)!.emit('connection', socket);
};

const proxy = createServer((_request, response) => response.writeHead(400).end());
const login = Buffer.from(`${proxyLogin.username}:${proxyLogin.password}`).toString('base64');
proxy.on('connect', ({ url = '', headers }, socket: Socket) => {
  if (faults().proxyWantsSignIn && headers['proxy-authorization'] !== `Basic ${login}`) {
    socket.on('error', () => {});
    socket.end(
      'HTTP/1.1 407 Sign in\r\nProxy-Authenticate: Basic realm="office"\r\nContent-Length: 0\r\n\r\n',
    );
    return;
  }
  const [host = '', port] = url.split(':');
  const [address] = findName(host, 4, false) ?? [];
  const onward = connect(Number(port), address ?? '127.0.0.1', () => {
    socket.write('HTTP/1.1 200 OK\r\n\r\n');
    socket.pipe(onward).pipe(socket);
  });
  for (const [one, other] of [
    [socket, onward],
    [onward, socket],
  ] as const)
    one.on('error', () => other.destroy());
});

const signInPage = createServer((_request, response) => response.end('<h1>Sign in to this network</h1>'));

const secureSignInPage = createPlainServer(socket =>
  secureServers.get('unknownIssuer false')!.emit('connection', socket),
);

const servers: [Server, number][] = [
  [createPlainServer(takeSecure), 443],
  [createServer(answerAsPortal), 80],
  [proxy, ports.proxy],
  [signInPage, ports.signInPage],
  [secureSignInPage, ports.secureSignInPage],
];
await Promise.all(
  servers.map(([server, port]) => new Promise<void>(resolve => server.listen(port, '::', resolve))),
);
console.log('internet ready');
