import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { createMainLogger } from '../../log/logger';
import { writeCopiedFiles } from './xclip';

const log = createMainLogger('clipboard-native');
const run = promisify(execFile);

/** The local files on the system's clipboard; none when it can't be read. */
export async function readFilePaths(
  nativePaths: () => Promise<string[]>,
  platform = process.platform,
): Promise<string[]> {
  try {
    if (platform === 'darwin') return lines((await run('osascript', ['-e', readScript])).stdout);
    const paths = await readNative(nativePaths);
    if (paths.length || platform !== 'win32') return paths;
    return lines(
      (await run('powershell', ['-NoProfile', '-Command', readCommand], { encoding: 'utf8' })).stdout,
    );
  } catch {
    return [];
  }
}

export async function writeFilePaths(paths: string[], platform = process.platform): Promise<void> {
  log.info('[clipboard:writeFilePaths] 收到写入请求, paths:', paths);
  try {
    if (platform === 'darwin') {
      await run('osascript', ['-l', 'AppleScript', '-e', writeScript(paths)]);
      log.info('[clipboard:writeFilePaths] osascript 执行成功');
    } else if (platform === 'win32') {
      await run('powershell', ['-NoProfile', '-Command', writeCommand(paths)]);
    } else {
      await writeCopiedFiles(paths);
    }
  } catch (error) {
    const { message, stderr = '' } = error as Error & { stderr?: string };
    log.warn(
      `[clipboard:writeFilePaths] ${platform === 'darwin' ? 'osascript ' : ''}error:`,
      message,
      stderr,
    );
  }
}

const lines = (text: string) =>
  text
    .trim()
    .split('\n')
    .map(line => line.trim())
    .filter(Boolean);

async function readNative(nativePaths: () => Promise<string[]>): Promise<string[]> {
  try {
    return await nativePaths();
  } catch (error) {
    log.warn('[clipboard:readFilePaths] native 读取失败，降级 PowerShell:', error);
    return [];
  }
}

const readScript = `try
  return POSIX path of (the clipboard as «class furl»)
on error
  try
    set found to ""
    repeat with entry in (the clipboard as list)
      set found to found & POSIX path of entry & linefeed
    end repeat
    return found
  on error
    return ""
  end try
end try`;

const readCommand = [
  '[Console]::OutputEncoding = [System.Text.Encoding]::UTF8',
  'Add-Type -AssemblyName System.Windows.Forms',
  '[System.Windows.Forms.Clipboard]::GetFileDropList() -join "`n"',
].join('; ');

export function writeScript(paths: string[]): string {
  const literal = (path: string) => `"${path.replace(/[\\"]/g, '\\$&')}"`;
  return [
    'use framework "AppKit"',
    "set board to current application's NSPasteboard's generalPasteboard()",
    "board's clearContents()",
    "set files to current application's NSMutableArray's array()",
    ...paths.map(
      path => `files's addObject:(current application's NSURL's fileURLWithPath:${literal(path)})`,
    ),
    "board's writeObjects:files",
  ].join('\n');
}

export function writeCommand(paths: string[]): string {
  // Four more characters end a text as the straight apostrophe does.
  const literal = (path: string) => `'${path.replaceAll('/', '\\').replace(/['\u2018-\u201B]/g, '$&$&')}'`;
  return [
    'Add-Type -AssemblyName System.Windows.Forms',
    '$files = New-Object System.Collections.Specialized.StringCollection',
    ...paths.map(path => `[void]$files.Add(${literal(path)})`),
    '[System.Windows.Forms.Clipboard]::SetFileDropList($files)',
  ].join('; ');
}
