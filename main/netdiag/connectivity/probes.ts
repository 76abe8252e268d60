import { request as httpRequest, type IncomingHttpHeaders } from 'node:http';
import { request as httpsRequest } from 'node:https';
import { connect, type LookupFunction } from 'node:net';
import { networkInterfaces } from 'node:os';
import { giveUpAfter } from '../../../common/limit';
import { lookupAsBrowsers } from '../../../shell/loopback';

/** IPv6 only where this machine has no IPv4 address. Addresses that a machine gives itself don't count. */
export function ownFamily(): 4 | 6 {
  const families = Object.values(networkInterfaces())
    .flatMap((list = []) => list)
    .filter(({ internal, address }) => !internal && !/^(169\.254\.|fe80:)/.test(address))
    .map(({ family }) => family);
  return families.includes('IPv6') && !families.includes('IPv4') ? 6 : 4;
}

/**
 * For connections that are timed. By itself Node tries IPv6 first where a name has both, and gives up after 250 ms: a
 * slow line would look twice as slow.
 */
export const oneRoute = {
  autoSelectFamily: false,
  lookup: ((host, options, callback) =>
    lookupAsBrowsers(host, { ...options, order: `ipv${ownFamily()}first` }, callback)) as LookupFunction,
};

/** The milliseconds until the connection stood, without the search for the name. Null: it never did. */
export function tcpConnectTime(
  host: string,
  port: number,
  ms: number,
  family?: 4 | 6,
): Promise<number | null> {
  return new Promise(resolve => {
    let began = performance.now();
    const socket = connect({ host, port, family, ...oneRoute });
    const end = (time: number | null) => {
      stopLimit();
      socket.destroy();
      resolve(time);
    };
    const stopLimit = giveUpAfter(ms, () => end(null));
    socket.once('lookup', () => {
      began = performance.now();
    });
    socket.once('connect', () => end(performance.now() - began));
    socket.once('error', () => end(null));
  });
}

export interface ProbeOptions {
  method?: 'GET' | 'HEAD';
  /** For all of it. */
  timeoutMs: number;
  /** Take any certificate. */
  insecure?: boolean;
}

/** In milliseconds from the start. */
export interface ProbeTiming {
  dns?: number;
  tcp?: number;
  tls?: number;
  /** The head of the answer. */
  ttfb: number;
  total: number;
}

export interface ProbeAnswer {
  status: number;
  headers: IncomingHttpHeaders;
  /** Its first few thousand characters. */
  body: string;
  /** The rest hasn't come in time. */
  isCut: boolean;
  timing: ProbeTiming;
}

const keptCharacters = 4096;

/** Asks without any proxy, over a connection of its own. */
export function httpProbe(
  url: string,
  { method = 'GET', timeoutMs, insecure }: ProbeOptions,
): Promise<ProbeAnswer> {
  return new Promise((resolve, reject) => {
    const began = performance.now();
    const elapsed = () => Math.round(performance.now() - began);
    const timing: ProbeTiming = { ttfb: 0, total: 0 };
    const request = (url.startsWith('https:') ? httpsRequest : httpRequest)(url, {
      ...oneRoute,
      method,
      // A kept connection would show no times.
      agent: false,
      headers: { 'user-agent': 'HarbelNetworkDiag/1.0' },
      rejectUnauthorized: !insecure,
    });
    let giveUp: () => void = () => request.destroy(new Error('请求超时'));
    const stopLimit = giveUpAfter(timeoutMs, () => giveUp());
    request.once('close', stopLimit);
    request.once('error', reject);
    request.once('socket', socket => {
      socket.once('lookup', () => {
        timing.dns = elapsed();
      });
      socket.once('connect', () => {
        timing.tcp = elapsed();
      });
      socket.once('secureConnect', () => {
        timing.tls = elapsed();
      });
    });
    request.once('response', response => {
      timing.ttfb = elapsed();
      let body = '';
      response.setEncoding('utf8');
      response.on('data', (text: string) => {
        if (body.length < keptCharacters) body += text;
      });
      response.once('error', reject);
      const end = (isCut: boolean) => {
        timing.total = elapsed();
        resolve({ status: response.statusCode ?? 0, headers: response.headers, body, isCut, timing });
        if (isCut) request.destroy();
      };
      response.once('end', () => end(false));
      giveUp = () => end(true);
    });
    request.end();
  });
}
