import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { text } from 'node:stream/consumers';
import { giveUpAfter } from '../../common/limit';
import { MissingProgramError } from './MissingProgramError';

/** In milliseconds. What takes longer never ends. */
const longest = 10 * 60 * 1000;

/** Of what a program says about its failure, in characters. */
const mostTold = 2000;

export class FailedProgramError extends Error {}

interface Run {
  program: string;
  args: string[];
  /** What has to be installed if it is missing: its name for people, and the package. */
  from: { name: string; debianPackage: string };
  signal?: AbortSignal;
}

/** Runs a program, and all that it starts, to the end. Answers what it printed. */
export async function runProgram({ program, args, from, signal }: Run): Promise<string> {
  signal?.throwIfAborted();
  const running = spawn(program, args, { detached: true, stdio: ['ignore', 'pipe', 'pipe'] });
  const over = new AbortController();
  const stopLimit = giveUpAfter(longest, () => over.abort(new Error(`${program} does not end`)));
  const stop = AbortSignal.any([over.signal, ...(signal ? [signal] : [])]);
  const killAll = () => {
    try {
      process.kill(-running.pid!, 'SIGKILL');
    } catch {
      // It has just ended.
    }
  };
  stop.addEventListener('abort', killAll);
  try {
    const [printed, complaints, [code, killedBy]] = await Promise.all([
      text(running.stdout),
      text(running.stderr),
      once(running, 'close'),
    ]);
    stop.throwIfAborted();
    if (code !== 0)
      throw new FailedProgramError(
        `${program} ended with ${code ?? killedBy}. ${complaints.slice(-mostTold)}`,
      );
    return printed;
  } catch (error) {
    const isMissing = (error as NodeJS.ErrnoException).code === 'ENOENT';
    throw isMissing ? new MissingProgramError(from.name, from.debianPackage) : error;
  } finally {
    stopLimit();
    stop.removeEventListener('abort', killAll);
  }
}
