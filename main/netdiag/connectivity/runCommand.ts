import { execFile } from 'node:child_process';

export interface CommandResult {
  /** What has come until the end or the limit. */
  stdout: string;
  notFound: boolean;
  error?: string;
}

/** Never fails. */
export function runCommand(program: string, args: string[], timeout: number): Promise<CommandResult> {
  return new Promise(resolve => {
    const options = { timeout, windowsHide: true, maxBuffer: 2 ** 20 };
    execFile(program, args, options, (error, stdout) =>
      resolve({ stdout, notFound: error?.code === 'ENOENT', error: error?.message }),
    );
  });
}

/** Programs that the client starts on macOS don't find these by their names. */
export function toolPath(tool: 'ip' | 'ping' | 'route' | 'traceroute'): string {
  if (process.platform === 'darwin') return tool === 'traceroute' ? '/usr/sbin/traceroute' : `/sbin/${tool}`;
  return process.platform === 'win32' && tool === 'traceroute' ? 'tracert' : tool;
}
