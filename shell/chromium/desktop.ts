import { spawn } from 'node:child_process';
import { lstat } from 'node:fs/promises';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import trash from 'trash';
import type { ShellDesktop, ShellLog } from '../types';
import type { Bus } from './bus';
import type { Extension } from './extension';

/** Some desktops let `xdg-open` wait until the opened program ends. What hasn't failed by then has gone well. */
const openLimitMs = 3000;

export class LinuxDesktop implements ShellDesktop {
  constructor(private readonly needs: { extension: Extension; sessionBus: Bus; log: ShellLog }) {}

  async openExternal(url: string): Promise<void> {
    await open(url);
  }

  async openPath(file: string): Promise<string> {
    try {
      await open(path.resolve(file));
      return '';
    } catch (error) {
      return (error as Error).message;
    }
  }

  showItemInFolder(file: string): void {
    void this.reveal(path.resolve(file));
  }

  async trash(file: string): Promise<void> {
    await lstat(file); // the package passes over what isn't there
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
      const failure = await this.openPath(path.dirname(file));
      if (failure) this.needs.log.warn("[Desktop] the folder can't be shown:", failure);
    }
  }
}

function open(target: string): Promise<void> {
  return new Promise((resolve, reject) => {
    const child = spawn('xdg-open', [target], { detached: true, stdio: 'ignore' });
    child.unref();
    const limit = setTimeout(resolve, openLimitMs);
    const end = (failure?: Error) => {
      clearTimeout(limit);
      if (failure) reject(failure);
      else resolve();
    };
    child.on('error', end);
    child.on('exit', code =>
      end(code ? new Error(failures[code] ?? `xdg-open ended with code ${code}`) : undefined),
    );
  });
}

const failures: Record<number, string> = {
  2: 'There is no such file',
  3: 'No program is there to open it',
  4: 'The program that opens it has failed',
};
