import { isIP } from 'node:net';

/** What the system's network tools print, on each system in its own way. */

const address = String.raw`(\d{1,3}(?:\.\d{1,3}){3})`;

const gatewayPatterns: Partial<Record<NodeJS.Platform, RegExp>> = {
  darwin: new RegExp(String.raw`gateway:\s+${address}`),
  win32: new RegExp(String.raw`0\.0\.0\.0\s+0\.0\.0\.0\s+${address}`),
};

export function parseDefaultGateway(platform: NodeJS.Platform, output: string): string | null {
  const pattern = gatewayPatterns[platform] ?? /default via ([\da-f.:]+) dev (\S+)/;
  const [, gateway = null, device] = pattern.exec(output) ?? [];
  // Each link has such addresses.
  return gateway?.startsWith('fe80:') ? `${gateway}%${device}` : gateway;
}

export function parsePingOutput(
  platform: NodeJS.Platform,
  output: string,
): { lossPercent: number | null; avgMs: number | null } {
  const loss = /(\d+(?:\.\d+)?)% /.exec(output)?.[1];
  const average =
    platform === 'win32'
      ? [...output.matchAll(/=\s*(\d+)ms/g)].at(-1)?.[1]
      : /=\s*[\d.]+\/([\d.]+)\//.exec(output)?.[1];
  return { lossPercent: toNumber(loss), avgMs: toNumber(average) };
}

const toNumber = (text: string | undefined) => (text === undefined ? null : Number(text));

export interface Hop {
  hop: number;
  /** Null: it has not answered. */
  ip: string | null;
  rttMs: number | null;
}

export function parseTraceroute(output: string): Hop[] {
  return output.split('\n').flatMap(line => {
    const [, hop, rest = ''] = /^\s*(\d+)\s+(.*)/.exec(line) ?? [];
    if (!hop) return [];
    const ip = rest.split(/\s+/).find(word => isIP(word)) ?? null;
    const time = ip && /(\d+(?:\.\d+)?)\s*ms/.exec(rest)?.[1];
    return [{ hop: Number(hop), ip, rttMs: time ? Number(time) : null }];
  });
}
