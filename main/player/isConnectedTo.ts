import { execFile } from 'node:child_process';
import { readdir, readlink } from 'node:fs/promises';
import path from 'node:path';
import { promisify } from 'node:util';

/** False when somebody else than this process is connected to a socket of ours. True where the system can't tell. */
export async function isConnectedTo(address: string, pid: number): Promise<boolean> {
  if (process.platform !== 'linux') return true;
  let connections: string;
  try {
    connections = (await promisify(execFile)('ss', ['-Hx', 'src', address])).stdout;
  } catch {
    return true;
  }
  // Each line ends with the other end's number; it is 0 when that end is closed.
  const others = [...connections.matchAll(/ ([1-9]\d*)\s*$/gm)].map(([, inode]) => `socket:[${inode}]`);
  const held = await openFiles(pid);
  return others.every(other => held.includes(other));
}

async function openFiles(pid: number): Promise<string[]> {
  const folder = `/proc/${pid}/fd`;
  const names = await readdir(folder).catch(() => []);
  return Promise.all(names.map(name => readlink(path.join(folder, name)).catch(() => '')));
}
