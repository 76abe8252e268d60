import { readdirSync, readFileSync, readlinkSync } from 'node:fs';

const own = '/proc/self';

/**
 * What this process has sent and nobody has received yet: the system takes megabytes at once, also for a line that is
 * slow or dead. Only Linux tells; elsewhere it counts as nothing.
 */
export function unsentBytes(): number {
  if (process.platform !== 'linux') return 0;
  const sockets = new Set(readdirSync(`${own}/fd`).map(socketOf));
  return ['tcp', 'tcp6'].flatMap(readConnections).reduce((sum, { socket, waiting }) => {
    return sockets.has(socket) ? sum + waiting : sum;
  }, 0);
}

function socketOf(descriptor: string): string | undefined {
  try {
    return /^socket:\[(\d+)\]$/.exec(readlinkSync(`${own}/fd/${descriptor}`))?.[1];
  } catch {
    return undefined; // It has just been closed.
  }
}

function readConnections(table: string): { socket: string; waiting: number }[] {
  try {
    const [, ...lines] = readFileSync(`${own}/net/${table}`, 'utf8').trimEnd().split('\n');
    return lines.map(line => {
      const fields = line.trim().split(/\s+/);
      return { socket: fields[9]!, waiting: Number.parseInt(fields[4]!, 16) };
    });
  } catch {
    return []; // A system without such addresses.
  }
}
