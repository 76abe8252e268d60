import type { Frame } from 'playwright-core';
import { besideName, rowOf } from '../../e2e/client';
import { type Look, look, type Watched, watchFrames } from './frameWatch';

/** The way to the end of a list, and the way back. */
type Scroll = [there: () => Promise<void>, back: () => Promise<void>];

const scrollSteps = 40;

/** The client's files page, used by pointer and keys. */
export class FilesPage {
  constructor(readonly frame: Frame) {}

  readonly row = (name: string) => this.frame.locator('[data-row-name]').getByText(name, { exact: true });
  readonly press = (keys: string) => this.frame.page().keyboard.press(keys);
  readonly type = (text: string) => this.frame.page().keyboard.type(text);
  readonly watch = (act: () => Promise<unknown>, ...looks: Look[]) => watchFrames(this.frame, act, ...looks);

  /** From another page of the client. */
  readonly open = () => this.frame.getByRole('button', { name: '文件', exact: true }).click();

  /** To a folder above the open one. */
  readonly goUp = (name: string) =>
    this.frame
      .getByRole('navigation', { name: '面包屑导航' })
      .getByRole('button', { name, exact: true })
      .click();

  /** By a click on its name. The first thing seen is its rows, the second the whole list. */
  async enter(name: string, count: number): Promise<Watched> {
    return this.watch(() => this.row(name).click(), await this.otherRows(), look(showsAll, count));
  }

  /** Others than now stand at the top. */
  async otherRows(): Promise<Look> {
    const first = await this.frame.evaluate(
      () => document.querySelector<HTMLElement>('[data-row-id]')?.dataset.rowId,
    );
    return look(showsOtherRows, first);
  }

  /** By a click beside the name, which would open it. */
  async select(name: string): Promise<void> {
    await rowOf(this.frame, name).click(besideName);
  }

  async renameSelected(name: string): Promise<void> {
    await this.press('F2');
    await this.press('Control+a');
    await this.type(name);
    await this.press('Enter');
    await rowOf(this.frame, name).waitFor();
  }

  async sortBy(column: string): Promise<void> {
    await this.frame.getByRole('columnheader', { name: column }).getByRole('button').click();
  }

  async showAs(view: string): Promise<void> {
    await this.frame.getByRole('radio', { name: view }).click();
  }

  async moveSelected(target: string, count: number): Promise<Watched> {
    await this.frame.locator('.files-page').getByRole('button', { name: '更多', exact: true }).click();
    await this.frame.getByRole('menuitem', { name: '移动到' }).click();
    const picker = this.frame.getByRole('dialog');
    await picker.getByRole('treeitem', { name: target }).click();
    const confirm = () => picker.getByRole('button', { name: '确认' }).click();
    return this.watch(confirm, text(`已移动 ${count} 项`));
  }

  async deleteSelected(count: number): Promise<Watched> {
    await this.press('Delete');
    await this.frame.getByRole('alertdialog').waitFor();
    return this.watch(() => this.press('Enter'), text(`已删除 ${count} 项`));
  }

  /** To the end of the open list and back, in each of the ways that people have. */
  async scroll(): Promise<Map<string, Watched[]>> {
    const list = (await this.frame.locator('.list-body').boundingBox())!;
    const height = await this.frame.evaluate(() => document.querySelector('.list-body')!.scrollHeight);
    const { mouse } = this.frame.page();
    const turn = async (direction: number) => {
      await mouse.move(list.x + 300, list.y + 200);
      for (let step = 0; step <= scrollSteps; step += 1)
        await mouse.wheel(0, (direction * height) / scrollSteps);
    };
    const drag = async (from: number, to: number) => {
      const x = list.x + list.width - 5;
      await mouse.move(x, list.y + from);
      await mouse.down();
      await mouse.move(x, list.y + to, { steps: scrollSteps });
      await mouse.up();
    };
    const ways = new Map<string, Scroll>([
      ['wheel', [() => turn(1), () => turn(-1)]],
      ['scroll bar', [() => drag(8, list.height + 100), () => drag(list.height - 8, -100)]],
      ['End key', [() => this.press('End'), () => this.press('Home')]],
    ]);
    // Keys go to the list while one of its rows has the focus.
    const firstRow = this.frame.locator('[data-row-id]').first();
    await firstRow.click({ position: { x: 4, y: 4 } });
    const watched = new Map<string, Watched[]>();
    for (const [way, [there, back]] of ways)
      watched.set(way, [await this.watch(there, atEnd()), await this.watch(back, look(isAtStart))]);
    return watched;
  }

  /** In MiB, without what nobody needs any more. */
  async heap(): Promise<number> {
    const session = await this.frame.page().context().newCDPSession(this.frame.page());
    await session.send('HeapProfiler.collectGarbage');
    const { usedSize } = await session.send('Runtime.getHeapUsage');
    await session.detach();
    return usedSize / 1024 / 1024;
  }
}

export const text = (text: string) => look(showsText, text);
export const atEnd = (list = '.list-body') => look(isAtEnd, list);

// These run in the page, so each stands alone.

const showsOtherRows = (before: string | undefined) => {
  const first = document.querySelector<HTMLElement>('[data-row-id]');
  return first && first.dataset.rowId !== before;
};
const showsAll = (count: number) => {
  const list = document.querySelector('.list-body');
  const row = list?.querySelector<HTMLElement>('[data-row-id]');
  return row && list!.scrollHeight >= count * row.offsetHeight;
};
const showsText = (text: string) => document.body.textContent.includes(text);
const isAtEnd = (list: string) => {
  const { scrollTop, clientHeight, scrollHeight } = document.querySelector(list)!;
  // The selection bar has its room there.
  return scrollTop + clientHeight > scrollHeight - 100;
};
const isAtStart = () => document.querySelector('.list-body')!.scrollTop === 0;
