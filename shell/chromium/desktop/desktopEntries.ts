import { execFile } from 'node:child_process';
import { mkdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import path from 'node:path';
import { promisify } from 'node:util';

interface DesktopClient {
  /** The files' name. */
  id: string;
  name: string;
  /** The program with its arguments that starts the client. */
  command: string[];
  /** A picture file for menus and task bars. */
  icon?: string;
}

/** The small files by which the desktop knows what to start: from its menu, for a link, and when somebody signs in. */
export class DesktopEntries {
  constructor(private readonly client: DesktopClient) {}

  /** Puts the client in the desktop's menu, too. */
  async registerUrlScheme(scheme: string): Promise<void> {
    const { id, name, icon } = this.client;
    const entry = `${id}.desktop`;
    const type = `x-scheme-handler/${scheme}`;
    const folder = path.join(folderOf('XDG_DATA_HOME', '.local/share'), 'applications');
    await this.write(
      path.join(folder, entry),
      [
        `MimeType=${type};`,
        'Categories=Network;',
        `StartupWMClass=${name}`,
        ...(icon ? [`Icon=${icon}`] : []),
      ],
      ' %u',
    );
    const run = promisify(execFile);
    // Browsers ask a list that only this command renews, or the person's own.
    await run('update-desktop-database', [folder]).catch(() => addAssociation(type, entry));
    await run('xdg-mime', ['default', entry, type]);
  }

  /** Desktops switch an item off by removing it, or by a line in it. */
  async startsAtLogin(): Promise<boolean> {
    const item = await readFile(this.loginItem, 'utf8').catch(() => undefined);
    return item !== undefined && !/^(Hidden=true|X-GNOME-Autostart-enabled=false)\s*$/m.test(item);
  }

  async setStartsAtLogin(starts: boolean): Promise<void> {
    if (starts) await this.write(this.loginItem, []);
    else await rm(this.loginItem, { force: true });
  }

  /** The client has moved since, or an older one has written more than it should. Whatever the desktop noted stays. */
  async renewLoginItem(): Promise<void> {
    const old = await readFile(this.loginItem, 'utf8').catch(() => undefined);
    const renewed = old?.replace(/^Exec=.*$/m, () => this.exec);
    if (renewed !== undefined && renewed !== old) await replaceFile(this.loginItem, renewed);
  }

  private get loginItem(): string {
    return path.join(folderOf('XDG_CONFIG_HOME', '.config'), 'autostart', `${this.client.id}.desktop`);
  }

  private get exec(): string {
    return `Exec=${this.client.command.map(quoted).join(' ')}`;
  }

  private async write(file: string, lines: string[], parameter = ''): Promise<void> {
    const text = [
      '[Desktop Entry]',
      'Type=Application',
      `Name=${this.client.name}`,
      `${this.exec}${parameter}`,
      ...lines,
      '',
    ].join('\n');
    await replaceFile(file, text);
  }
}

/** On a full disk the old file stays, or none: half an entry would count. */
async function replaceFile(file: string, text: string): Promise<void> {
  const draft = `${file}.new`;
  await mkdir(path.dirname(file), { recursive: true });
  try {
    await writeFile(draft, text);
    await rename(draft, file);
  } catch (error) {
    await rm(draft, { force: true });
    throw error;
  }
}

/** In the list that also holds the person's own choices. */
async function addAssociation(type: string, entry: string): Promise<void> {
  const file = path.join(folderOf('XDG_CONFIG_HOME', '.config'), 'mimeapps.list');
  const old = await readFile(file, 'utf8').catch(() => '');
  const section = '[Added Associations]\n';
  const line = `${type}=${entry};\n`;
  if (old.includes(line)) return;
  const text = old.includes(section)
    ? old.replace(section, () => section + line)
    : `${section}${line}\n${old}`;
  await replaceFile(file, text);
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
