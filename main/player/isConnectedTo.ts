import { execFile } from 'node:child_process';
import { fstatSync } from 'node:fs';
import { readdir, readlink } from 'node:fs/promises';
import type { Socket } from 'node:net';
import path from 'node:path';
import { promisify } from 'node:util';

/** Whether this process is at the other end of a socket that has this address. True where the system can't tell. */
export async function isConnectedTo(pid: number, socket: Socket, address: string): Promise<boolean> {
  if (process.platform !== 'linux') return true;
  const { _handle: handle } = socket as Socket & { _handle?: { fd: number } };
  if (!handle) return false;
  const own = fstatSync(handle.fd).ino;
  const connections = await promisify(execFile)('ss', ['-Hx', 'src', address]).catch(() => undefined);
  // Each line ends with the numbers of both ends.
  const other = connections && new RegExp(` ${own} \\* (\\d+)`).exec(connections.stdout)?.[1];
  return !other || (await openFiles(pid)).includes(`socket:[${other}]`);
}

async function openFiles(pid: number): Promise<string[]> {
  const folder = `/proc/${pid}/fd`;
  const names = await readdir(folder).catch(() => []);
  return Promise.all(names.map(name => readlink(path.join(folder, name)).catch(() => '')));
}
