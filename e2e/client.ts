import { readFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { type Browser, chromium, type Frame, type Locator, type Page } from 'playwright-core';
import '../bridge/page/globals';
import { patience } from './patience';
import type { Program } from './program';

/** A super member with files in all folders. */
export const demoAccount = 700001;

/** A running client, seen from its pages. */
export class Client {
  private constructor(
    readonly program: Program,
    readonly browser: Browser,
  ) {
    const context = browser.contexts()[0]!;
    context.setDefaultTimeout(patience);
    // Playwright itself answers the questions of pages that nobody listens to, and would let a window close.
    const leaveQuestions = (page: Page) => page.on('dialog', () => {});
    context.pages().forEach(leaveQuestions);
    context.on('page', leaveQuestions);
  }

  static async connect(program: Program, userData: string): Promise<Client> {
    const portFile = path.join(userData, 'browser/DevToolsActivePort');
    const found = until(() => {
      const [port, socket] = readFileSync(portFile, 'utf8').split('\n');
      return socket && `ws://127.0.0.1:${port}${socket}`;
    });
    const ended = program.ended.then(code => {
      throw new Error(`The client ended with ${code}:\n${program.output}`);
    });
    const address = await Promise.race([found, ended]);
    return new Client(program, await chromium.connectOverCDP(address));
  }

  /** Every document on the screen: windows' pages, and the views inside the main window. */
  frames(): Frame[] {
    const [context] = this.browser.contexts();
    if (!context) throw new Error(`The client's browser has gone:\n${this.program.output}`);
    return context.pages().flatMap(page => page.frames());
  }

  /** Waits for the document whose address holds this text. */
  async frame(address: string): Promise<Frame> {
    const frame = await until(() => this.frames().find(each => each.url().includes(address))!).catch(
      cause => {
        const there = this.frames().map(each => each.url());
        throw new Error(`${this.program.output}\n${address} isn't among ${there.join(', ')}`, { cause });
      },
    );
    await frame.waitForLoadState();
    return frame;
  }

  /** Waits for one of the client's own pages. */
  page(name: string): Promise<Frame> {
    return this.frame(`/renderer/${name}.html`);
  }

  /** Through a provider's page in the sign-in window to the files of the account. */
  async signIn(...as: Parameters<Client['enter']>): Promise<Frame> {
    return showFiles(await this.enter(...as));
  }

  /** The same, and nobody leaves the page that comes first. */
  async enter(
    account: number | 'new' = demoAccount,
    provider: 'Tolvo登录' | 'Yelk登录' = 'Tolvo登录',
  ): Promise<Frame> {
    const login = await this.page('login');
    // That of the last account may still be closing, and would pass for the new one.
    await until(() => !this.frames().some(each => each.url().includes('/renderer/index.html')));
    await login.getByRole('tab', { name: provider }).click();
    await login.frameLocator('iframe').locator(`button[value="${account}"]`).click();
    // People meet the main window in its place. What a page opens earlier would go with the sign-in window.
    await until(() => login.page().isClosed());
    return this.page('index');
  }

  /** Asks the client to quit, as Ctrl+C does, and answers its exit code. */
  quit(): Promise<number | null> {
    this.program.signal('SIGINT');
    const tooLate = wait(patience, undefined, { ref: false }).then(() => {
      throw new Error(`The client does not quit:\n${this.program.output}`);
    });
    return Promise.race([this.program.ended, tooLate]);
  }
}

/** Leads the main page from wherever it is to the files, in any language. */
export async function showFiles(page: Frame): Promise<Frame> {
  await page.evaluate(() => {
    location.hash = '/files/all';
    // The first page would stay behind the files, with rows of its own.
    if (!document.querySelector('.home-page')) return;
    document.documentElement.dataset.leaving = '';
    location.reload();
  });
  await until(() => page.evaluate(() => !('leaving' in document.documentElement.dataset)));
  return page;
}

/** Shows the main folder as it is now. */
export async function openMainFolder(page: Frame): Promise<void> {
  await page.getByRole('button', { name: '文件', exact: true }).click();
  const way = page.getByRole('navigation', { name: '面包屑导航' });
  // The main folder has tabs in the place of a way back to it.
  await way.or(page.getByRole('tablist', { name: '类型' })).waitFor();
  if (await way.isVisible()) await way.getByRole('button', { name: '全部' }).click();
  await page.page().keyboard.press('F5');
}

/** The browser never answers for the end of a key whose beginning has closed the frame that had the focus. */
export const pressKey = (page: Frame, key: string) =>
  Promise.race([page.page().keyboard.press(key), wait(2000)]);

/** The row of a file or folder, on whichever page lists it. */
export const rowOf = (page: Frame, name: string): Locator =>
  page.locator('[data-row-id]:visible').filter({ has: page.getByText(name, { exact: true }) });

/** Sets the clock of a page ahead. Its timers don't notice. */
export const setAhead = (page: Frame, ms: number) =>
  page.evaluate(ms => {
    const { now } = Date;
    Date.now = () => now() + ms;
  }, ms);

/** For a click that selects the row: one on its name opens it. */
export const besideName = { position: { x: 500, y: 20 } };

/** In the page, but on no folder that would take what is dropped. */
const besideFiles = { x: 640, y: 180 };

/** Drops files and folders of this machine on the page, as a file manager does. */
export async function dropFiles(frame: Frame, files: string[], place = besideFiles): Promise<void> {
  // An empty place takes nothing.
  await frame.locator('.page-place:visible > *').first().waitFor();
  const page = frame.page();
  const session = await page.context().newCDPSession(page);
  const data = { items: [], files, dragOperationsMask: 1 };
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const)
    await session.send('Input.dispatchDragEvent', { type, ...place, data });
  await session.detach();
}

/** Waits for the first value that is neither a failure nor nothing. */
export async function until<Value>(
  look: () => Value | Promise<Value>,
  timeout = patience,
): Promise<NonNullable<Value>> {
  const end = performance.now() + timeout;
  for (;;) {
    let failure: unknown;
    try {
      const value = await look();
      if (value) return value;
    } catch (error) {
      failure = error;
    }
    if (performance.now() > end) throw new Error(`Never came true: ${look}`, { cause: failure });
    await wait(20);
  }
}
