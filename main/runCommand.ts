import { type ExecFileException, execFile } from 'node:child_process';

export interface CommandResult {
  /** What has come until the end or the limit. */
  stdout: string;
  stderr: string;
  /** Missing when the command did what it should. Its code is ENOENT where there is no such program. */
  error?: ExecFileException;
}

export type RunCommand = (command: string, args: string[], timeout?: number) => Promise<CommandResult>;

/** Never fails: what went wrong is in the result. */
export const runCommand: RunCommand = (command, args, timeout) =>
  new Promise(resolve => {
    execFile(command, args, { timeout, windowsHide: true }, (error, stdout, stderr) =>
      resolve({ stdout, stderr, error: error ?? undefined }),
    );
  });
