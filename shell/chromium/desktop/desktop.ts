import { spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import { lstat } from 'node:fs/promises';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { giveUpAfter } from '../../../common/limit';
import type { OpenProblem, ShellDesktop, ShellLog } from '../../types';
import type { Bus } from '../bus';
import type { Extension } from '../extension';

/** Some desktops let `xdg-open` wait until the opened program ends. What hasn't failed by then has gone well. */
const openLimitMs = 3000;

export class LinuxDesktop implements ShellDesktop {
  constructor(private readonly needs: { extension: Extension; sessionBus: Bus; log: ShellLog }) {}

  async openExternal(url: string): Promise<void> {
    if (!(await run('xdg-open', url))) throw new Error('No program is there to open web addresses');
  }

  async openPath(file: string): Promise<OpenProblem | undefined> {
    const target = path.resolve(file);
    // `xdg-open` hands what has no program to the web browser, and says that all is well.
    const isOpen = (await run('gio', 'open', target)) ?? (await run('xdg-open', target));
    if (isOpen) return undefined;
    return existsSync(target) ? 'no-program' : 'no-file';
  }

  showItemInFolder(file: string): void {
    void this.reveal(path.resolve(file));
  }

  async trash(file: string): Promise<void> {
    await lstat(file); // the package passes over what isn't there
    const { default: trash } = await import('trash'); // takes longer to load than the start can spare
    await trash(file, { glob: false });
  }

  readClipboardText(): Promise<string> {
    return this.needs.extension.call('readClipboard');
  }

  async writeClipboardText(text: string): Promise<void> {
    await this.needs.extension.call('writeClipboard', text);
  }

  private async reveal(file: string): Promise<void> {
    try {
      await this.needs.sessionBus.call({
        destination: 'org.freedesktop.FileManager1',
        path: '/org/freedesktop/FileManager1',
        interface: 'org.freedesktop.FileManager1',
        member: 'ShowItems',
        signature: 'ass',
        body: [[pathToFileURL(file).href], ''],
      });
    } catch {
      // Not every desktop has a file manager that can mark an item.
      const problem = await this.openPath(path.dirname(file));
      if (problem) this.needs.log.warn("[Desktop] the folder can't be shown:", problem);
    }
  }
}

/**
 * Whether it has gone well; nothing when there is no such command. What it starts is outside the client's process group,
 * and has no pipe to it: either would end that program with the client.
 */
function run(command: string, ...args: string[]): Promise<boolean | undefined> {
  return new Promise(resolve => {
    const child = spawn(command, args, { env: othersEnvironment(), detached: true, stdio: 'ignore' });
    child.unref();
    const stopLimit = giveUpAfter(openLimitMs, () => resolve(true));
    const end = (outcome: boolean | undefined) => {
      stopLimit();
      resolve(outcome);
    };
    child.on('error', () => end(undefined));
    child.on('exit', code => end(code === 0));
  });
}

/** Without what is meant for the client alone, which would change how a developer's tools behave. */
const othersEnvironment = () =>
  Object.fromEntries(Object.entries(process.env).filter(([name]) => !/^(NODE_ENV$|VD_)/.test(name)));
