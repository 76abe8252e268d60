import { execFile } from 'node:child_process';

export interface CommandResult {
  /** Missing when it could not start or was ended by a signal. */
  code?: number;
  stdout: string;
  stderr: string;
}

export type RunCommand = (command: string, args: string[]) => Promise<CommandResult>;

/** Never fails: what went wrong is in the result. */
export const runCommand: RunCommand = (command, args) =>
  new Promise(resolve => {
    execFile(command, args, { windowsHide: true }, (error, stdout, stderr) => {
      const code = error ? error.code : 0;
      resolve({ code: typeof code === 'number' ? code : undefined, stdout, stderr });
    });
  });
