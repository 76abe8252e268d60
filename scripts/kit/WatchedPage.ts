import { readFileSync, writeFileSync } from 'node:fs';
import { setTimeout as wait } from 'node:timers/promises';
import type { Frame } from 'playwright-core';
import '../../bridge/page/globals';
import { besideName, type Client } from '../../e2e/client';
import type { Machine } from '../../e2e/machine';
import { FilesPage } from '../drive/FilesPage';
import { processorTime } from '../drive/processMemory';

/** The main page of a client, and what it feels of being watched. */
export class WatchedPage {
  private readonly files: FilesPage;

  constructor(
    private readonly machine: Machine,
    readonly client: Client,
    readonly frame: Frame,
  ) {
    this.files = new FilesPage(frame);
  }

  /** How long each of so many runs has taken, one after the other. The work is a function of the page, as text. */
  times(work: string, count: number): Promise<number[]> {
    return this.frame.evaluate(`(async () => {
      const times = [];
      while (times.length < ${count}) {
        const start = performance.now();
        await (${work})();
        times.push(performance.now() - start);
      }
      return times;
    })()`);
  }

  /** The most memory that pages have needed meanwhile, beyond what they had, in MiB. */
  async memoryFor(work: string): Promise<number> {
    await this.files.heap();
    const pages = this.machine
      .clientProcesses()
      .filter(pid => read(pid, 'cmdline').includes('--type=renderer'));
    // The system notes the most that a process has had, from now on.
    for (const pid of pages) writeFileSync(`/proc/${pid}/clear_refs`, '5');
    const memory = (field: string) =>
      pages.reduce(
        (sum, pid) => sum + Number(new RegExp(`${field}:\\s+(\\d+)`).exec(read(pid, 'status'))![1]),
        0,
      );
    const before = memory('VmRSS');
    await this.frame.evaluate(`(${work})()`);
    return (memory('VmHWM') - before) / 1024;
  }

  /** The longest time for which nothing else could run, once the work has been done. */
  longestBlockAfter(work: string): Promise<number> {
    return this.frame.evaluate(`(async () => {
      (${work})();
      let longest = 0;
      const end = performance.now() + 4000;
      for (let last = performance.now(); last < end; ) {
        await new Promise(resolve => setTimeout(resolve));
        const now = performance.now();
        longest = Math.max(longest, now - last);
        last = now;
      }
      return longest;
    })()`);
  }

  /** Goes into the folder, to its end and back, and clicks on a row each second. Answers how long each frame stayed. */
  async scroll(folder: string): Promise<number[]> {
    const { frame, files } = this;
    await frame.evaluate(`
      globalThis.frames = [];
      let last = performance.now();
      const next = () => {
        const now = performance.now();
        globalThis.frames?.push(now - last);
        last = now;
        if (globalThis.frames) requestAnimationFrame(next);
      };
      requestAnimationFrame(next);`);
    await files.row(folder).click();
    await files.row('文件 1.txt').waitFor();
    const { mouse } = frame.page();
    const list = (await frame.locator('.list-body').boundingBox())!;
    const [x, y] = [list.x + besideName.position.x, list.y + list.height / 2];
    await mouse.move(x, y);
    for (let second = 0; second < 8; second++) {
      await mouse.click(x, y);
      for (let turn = 0; turn < 20; turn++) {
        await mouse.wheel(0, second < 4 ? 3000 : -3000);
        await wait(50);
      }
    }
    const stayed = await frame.evaluate<number[]>('[frames, (globalThis.frames = undefined)][0]');
    await files.press('Escape');
    await files.goUp('全部');
    await files.row(folder).waitFor();
    return stayed;
  }

  /** Somebody looks at the pages of the client, again and again. */
  async useFor(ms: number): Promise<void> {
    for (const end = performance.now() + ms; performance.now() < end; ) {
      for (const name of ['照片', '回收站', '文件']) {
        await this.frame.getByRole('button', { name, exact: true }).first().click();
        await wait(3000);
      }
    }
  }

  /** Of all processes of the client since their start, in milliseconds. */
  processorTime(): number {
    return processorTime(this.machine.clientProcesses());
  }
}

const read = (pid: number, about: string) => readFileSync(`/proc/${pid}/${about}`, 'utf8');
