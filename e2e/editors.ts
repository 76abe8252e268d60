import { execFileSync } from 'node:child_process';
import { appendFileSync, existsSync, mkdirSync, symlinkSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { strFromU8, unzipSync } from 'fflate';
import { makeConfig } from '../common/config';
import { until } from './client';
import { isInstalled, type Machine } from './machine';

const uno = '/usr/lib/python3/dist-packages/uno.py';

export const hasMousepad = ['mousepad', 'gio', 'xdotool'].every(isInstalled);
export const hasWriter = ['lowriter', 'gio'].every(isInstalled) && existsSync(uno);

/** As a person chooses them in the desktop's settings. What they save is found soon. */
export function chooseEditors({ env }: Machine): void {
  const editWatch = { ...makeConfig(0).editWatch, pollMs: 500, settleMs: 300 };
  env.VD_CONFIG = JSON.stringify({ editWatch });
  const word = 'application/vnd.openxmlformats-officedocument.wordprocessingml.document';
  const editors = { 'text/plain': 'org.xfce.mousepad.desktop', [word]: 'libreoffice-writer.desktop' };
  const applications = path.join(env.XDG_DATA_HOME!, 'applications');
  mkdirSync(applications, { recursive: true });
  const choice = ['[Default Applications]'];
  for (const [type, editor] of Object.entries(editors)) {
    symlinkSync(path.join('/usr/share/applications', editor), path.join(applications, editor));
    choice.push(`${type}=${editor}`);
  }
  choice.push('');
  writeFileSync(path.join(env.XDG_CONFIG_HOME!, 'mimeapps.list'), choice.join('\n'));
}

/** Stands in for the program of a kind of file: the path of what it gets is written to the file that is answered. */
export function noteOpened({ folder, env }: Machine, type: string): string {
  const note = path.join(folder, 'noted');
  const script = path.join(folder, 'note.sh');
  const applications = path.join(env.XDG_DATA_HOME!, 'applications');
  const entry = [
    '[Desktop Entry]',
    'Type=Application',
    'Name=note',
    `Exec=${script} %f`,
    `MimeType=${type};`,
  ];
  mkdirSync(applications, { recursive: true });
  writeFileSync(script, `#!/bin/sh\necho "$1" > '${note}'\n`, { mode: 0o755 });
  writeFileSync(path.join(applications, 'note.desktop'), entry.join('\n'));
  appendFileSync(
    path.join(env.XDG_CONFIG_HOME!, 'mimeapps.list'),
    `[Default Applications]\n${type}=note.desktop\n`,
  );
  return note;
}

/** A text editor in a real window, with somebody who types. */
export class Mousepad {
  constructor(private readonly machine: Machine) {}

  /** Waits until the file is open, replaces its text and saves. */
  async write(name: string, text: string): Promise<void> {
    await this.show(name);
    this.machine.xdotool('key', 'ctrl+a');
    this.machine.xdotool('type', '--delay', '1', text);
    this.save();
  }

  async append(name: string, text: string): Promise<void> {
    await this.show(name);
    this.machine.xdotool('key', 'ctrl+End');
    this.machine.xdotool('type', '--delay', '1', text);
    this.save();
  }

  close(name: string): void {
    for (const window of this.windows(name)) this.machine.xdotool('windowclose', window);
  }

  async show(name: string): Promise<void> {
    await this.machine.activate(await until(() => this.windows(name)[0]));
  }

  /** In the window that is in front. */
  save(): void {
    this.machine.xdotool('key', 'ctrl+s');
  }

  windows(name: string): string[] {
    return this.machine.windows('name', `${name}.*Mousepad`);
  }
}

/** Finds the office that takes orders from the journey. */
const connectScript = `
import sys, urllib.parse, uno
pipe = sys.argv[1]
local = uno.getComponentContext()
resolver = local.ServiceManager.createInstanceWithContext('com.sun.star.bridge.UnoUrlResolver', local)
office = resolver.resolve('uno:pipe,name=%s;urp;StarOffice.ComponentContext' % pipe)
desktop = office.ServiceManager.createInstanceWithContext('com.sun.star.frame.Desktop', office)
`;

/** Finds the document that the client has opened, as its address ends, puts a text before it and saves. */
const writeScript = `${connectScript}
name, text = sys.argv[2:]
for document in desktop.Components:
    if urllib.parse.unquote(document.URL).endswith('/' + name):
        document.Text.insertString(document.Text.Start, text, False)
        document.store()
        sys.exit()
sys.exit('not open')
`;

/** A word processor in a real window, moved from outside. */
export class Writer {
  private readonly pipe: string;

  private constructor(private readonly machine: Machine) {
    this.pipe = path.basename(machine.folder);
    const quiet = ['--norestore', '--nologo', '--nodefault', '--nofirststartwizard'];
    machine.run('soffice', [...quiet, `--accept=pipe,name=${this.pipe};urp;`]);
  }

  /** Waits until it is up: a document that comes while it starts can get lost. */
  static async start(machine: Machine): Promise<Writer> {
    const writer = new Writer(machine);
    await writer.run(connectScript);
    return writer;
  }

  /** Waits until the file is open, puts the text before what it holds and saves. */
  write = (name: string, text: string) => this.run(writeScript, name, text);

  /** Again and again, until it succeeds. */
  private async run(script: string, ...args: string[]): Promise<void> {
    await until(() => {
      execFileSync('/usr/bin/python3', ['-c', script, this.pipe, ...args], {
        env: this.machine.env,
        stdio: 'pipe',
      });
      return true;
    });
  }

  static textOf(document: Buffer): string {
    return strFromU8(unzipSync(document)['word/document.xml']!).replace(/<[^>]*>/g, '');
  }
}
