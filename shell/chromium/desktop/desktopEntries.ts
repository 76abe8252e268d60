import { execFile } from 'node:child_process';
import { access, mkdir, rm, writeFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import path from 'node:path';
import { promisify } from 'node:util';

/** The small files by which the desktop knows what to start: for a link, and when somebody signs in. */
export class DesktopEntries {
  /** @param client `id` is the files' name, `command` the program with its arguments that starts the client. */
  constructor(private readonly client: { id: string; name: string; command: string[] }) {}

  async registerUrlScheme(scheme: string): Promise<void> {
    const entry = `${this.client.id}.desktop`;
    const folder = path.join(folderOf('XDG_DATA_HOME', '.local/share'), 'applications');
    await this.write(
      path.join(folder, entry),
      [`MimeType=x-scheme-handler/${scheme};`, 'NoDisplay=true'],
      ' %u',
    );
    await promisify(execFile)('xdg-mime', ['default', entry, `x-scheme-handler/${scheme}`]);
  }

  async startsAtLogin(): Promise<boolean> {
    return access(this.loginItem).then(
      () => true,
      () => false,
    );
  }

  async setStartsAtLogin(starts: boolean): Promise<void> {
    if (starts) await this.write(this.loginItem, []);
    else await rm(this.loginItem, { force: true });
  }

  private get loginItem(): string {
    return path.join(folderOf('XDG_CONFIG_HOME', '.config'), 'autostart', `${this.client.id}.desktop`);
  }

  private async write(file: string, lines: string[], parameter = ''): Promise<void> {
    const { name, command } = this.client;
    const text = [
      '[Desktop Entry]',
      'Type=Application',
      `Name=${name}`,
      `Exec=${command.map(quoted).join(' ')}${parameter}`,
      ...lines,
      '',
    ].join('\n');
    await mkdir(path.dirname(file), { recursive: true });
    await writeFile(file, text);
  }
}

/** The specification of these files wants relative folders ignored. */
function folderOf(variable: string, usual: string): string {
  const folder = process.env[variable];
  return folder && path.isAbsolute(folder) ? folder : path.join(homedir(), usual);
}

/**
 * Quoted for the Exec line, then escaped once more as every text of these files. Plain arguments stay bare, as
 * `xdg-open` itself doesn't understand quotes.
 */
function quoted(argument: string): string {
  if (/^[\w@+=:,./-]+$/.test(argument)) return argument;
  const escaped = argument
    .replace(/["`$\\]/g, '\\$&')
    .replaceAll('\\', '\\\\')
    .replaceAll('%', '%%');
  return `"${escaped}"`;
}
