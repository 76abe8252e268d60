import { spawn } from 'node:child_process';
import querystring from 'node:querystring';
import { pathToFileURL } from 'node:url';
import { giveUpAfter } from '../../../common/limit';
import type { ClipboardFiles } from './ClipboardMonitor';

const fileType = ['-selection', 'clipboard', '-t', 'x-special/gnome-copied-files'];
/** On a busy machine, a program may need seconds for its start. */
const readLimitMs = 10_000;

/** The files that a file manager has copied or cut. */
export async function readCopiedFiles(signal?: AbortSignal): Promise<ClipboardFiles> {
  const [operation = '', ...lines] = (await readSelection(signal)).trim().split('\n');
  // Some owners answer any type asked for, with any text.
  if (!['copy', 'cut'].includes(operation.trim())) return { filePaths: [], cut: false };
  const filePaths = lines
    .map(line => line.trim())
    .filter(line => line.startsWith('file://'))
    // A name whose letters nobody can read must not keep the others back.
    .map(line => querystring.unescape(line.slice('file://'.length)));
  return { filePaths, cut: operation.trim() === 'cut' };
}

export async function writeCopiedFiles(paths: string[]): Promise<void> {
  const text = ['copy', ...paths.map(path => pathToFileURL(path).href)].join('\n');
  // A child of xclip stays as the clipboard's owner: pipes that it inherited would never close.
  const xclip = spawn('xclip', fileType, { stdio: ['pipe', 'ignore', 'ignore'] });
  const ended = exitCode(xclip);
  xclip.stdin.on('error', () => {}); // told by the exit code
  xclip.stdin.end(text);
  const code = await ended;
  if (code !== 0) throw new Error(`xclip exited with code ${code}`);
}

async function readSelection(signal?: AbortSignal): Promise<string> {
  signal?.throwIfAborted();
  const xclip = spawn('xclip', [...fileType, '-o'], { signal, stdio: ['ignore', 'pipe', 'ignore'] });
  const stopLimit = giveUpAfter(readLimitMs, () => xclip.kill());
  const parts: Buffer[] = [];
  xclip.stdout.on('data', part => parts.push(part));
  const closed = new Promise(resolve => xclip.stdout.on('close', resolve));
  const code = await exitCode(xclip).finally(stopLimit);
  if (code !== 0) return '';
  await closed;
  return Buffer.concat(parts).toString('utf8');
}

const exitCode = (child: ReturnType<typeof spawn>) =>
  new Promise<number | null>((resolve, reject) => child.on('exit', resolve).on('error', reject));
