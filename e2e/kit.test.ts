import { createRequire } from 'node:module';
import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { buildGallery } from './buildGallery';
import { startBrowser } from './startBrowser';

const axe = createRequire(import.meta.url).resolve('axe-core');
let browser: Browser;
let page: Page;
let address: string;

beforeAll(async () => {
  [address, browser] = await Promise.all([buildGallery(), startBrowser()]);
  page = await browser.newPage({ viewport: { width: 1280, height: 800 }, reducedMotion: 'reduce' });
});
afterAll(() => browser?.close());

beforeEach(() => show('overlays'));

async function show(section: string): Promise<void> {
  await page.goto('about:blank');
  await page.goto(`${address}#${section}`);
}

const press = async (...keys: string[]) => {
  for (const key of keys) await page.keyboard.press(key);
};
const visible = (selector: string) => page.locator(selector).filter({ visible: true });
const seen = (selector: string, count: number) => expect.poll(() => visible(selector).count()).toBe(count);
const focused = (selector: string) =>
  expect.poll(() => page.evaluate(wanted => document.activeElement?.matches(wanted), selector)).toBe(true);

test('Escape closes only what is topmost, and the focus goes back to where it was', async () => {
  await page.focus('#list');
  await press('Enter');
  await focused('.lu-dialog input');
  await press('Tab', 'Enter');
  await seen('.lu-select__list', 1);
  await focused('.lu-select__list [role=option]');
  await press('Escape');
  await seen('.lu-select__list', 0);
  await seen('.lu-dialog', 1);
  await focused('.lu-select');
  await press('Escape');
  await seen('.lu-dialog', 0);
  await focused('#list');
});

test('of dialogs that come together the uppermost has the keys, and then the next', async () => {
  await page.evaluate(() => {
    for (const id of ['list', 'danger', 'code']) document.getElementById(id)!.click();
  });
  for (const left of [3, 2, 1]) {
    await seen('.lu-dialog__popup', left);
    const isUppermost = () =>
      page.evaluate(() => {
        const middle = document.elementFromPoint(innerWidth / 2, innerHeight / 2);
        return middle?.closest('.lu-dialog__popup')?.contains(document.activeElement);
      });
    await expect.poll(isUppermost).toBe(true);
    await press('Escape');
  }
  await seen('.lu-dialog__popup', 0);
});

test('a field in a dialog has the keys before the next frame', async () => {
  const field = await page.locator('#list').evaluate(
    (button: HTMLElement) =>
      new Promise(resolve => {
        requestAnimationFrame(() => resolve(document.activeElement?.matches('.lu-dialog input')));
        button.click();
      }),
  );
  await press('Escape');
  expect(field).toBe(true);
});

test.each([
  ['#danger', '确定要永久删除这些文件(夹)吗？'],
  ['#code', '当前账号不一致，是否切换账号？'],
])('the question that %s opens is told with its buttons', async (opener, question) => {
  await page.click(opener);
  const id = await page.getByRole('alertdialog').getAttribute('aria-describedby');
  expect(await page.locator(`[id="${id}"]`).textContent()).toContain(question);
});

for (const theme of ['light', 'dark'])
  test(`nobody is kept out by the ${theme} theme`, async () => {
    await show(`foundations&${theme}`);
    await page.addScriptTag({ path: axe });
    for (const section of await page.locator('.gallery__bar [role=tab]').all()) {
      await section.click();
      expect.soft(await seriousViolations()).toEqual([]);
      await press('Escape'); // the wizard is a dialog
      for (const opener of ['#danger', '#list', '#folders', '#drawer', '#menu-top-left']) {
        if (!(await page.locator(opener).count())) continue;
        await page.click(opener);
        expect.soft(await seriousViolations(), opener).toEqual([]);
        await press('Escape');
      }
    }
  });

const seriousViolations = () =>
  page.evaluate(async () => {
    const { axe } = globalThis as unknown as { axe: typeof import('axe-core') };
    const { violations } = await axe.run(
      // Drawings hold no text, the guards only hand the focus on, and a dimmed row is pale like a disabled control.
      { exclude: ['svg', '[data-base-ui-focus-guard]', '.file-row--dimmed'] },
      // Chromium lets the keyboard reach scrolling regions by itself.
      { resultTypes: ['violations'], rules: { 'scrollable-region-focusable': { enabled: false } } },
    );
    return violations
      .filter(({ impact }) => impact === 'serious' || impact === 'critical')
      .map(({ id, nodes }) => `${id}: ${nodes.map(node => node.html).join('\n')}`);
  });

test('a menu stays in the window, and only a choice or a press elsewhere ends it', async () => {
  for (const [corner, x, y] of [
    ['top-left', 0, 0],
    ['top-right', 1280 - 4, 0],
    ['bottom-left', 0, 800 - 12],
    ['bottom-right', 1280 - 4, 800 - 12],
  ] as const) {
    await page.click(`#menu-${corner}`);
    const inCorner = async () => {
      const box = await page.locator('.lu-menu').boundingBox();
      return box && [x && box.x + box.width, y && box.y + box.height];
    };
    await expect.poll(inCorner).toEqual([x, y]);
    await visible('.lu-menu__item').first().click({ force: true }); // it is disabled
    await seen('.lu-menu', 1);
    await visible('.lu-menu [aria-haspopup]').click();
    await seen('.lu-menu', 2);
    await press('Escape');
    await seen('.lu-menu', 0);
  }
  await page.click('#sort');
  await page.click('#sort');
  await seen('.lu-menu', 0);
});

test('a menu that a key opens begins with its first entry, and Tab closes it with all that hangs on it', async () => {
  const entries = '.lu-menu__item:not([aria-disabled=true])';
  await page.click('#menu-top-left');
  await focused('.lu-menu');
  await press('Escape');
  await page.focus('#menu-top-left');
  await press('Enter');
  await focused(entries);
  while (!(await page.locator('[aria-haspopup]:focus').count())) await press('ArrowDown');
  await press('ArrowRight');
  await seen('.lu-menu', 2);
  await press('Tab');
  await seen('.lu-menu', 0);
  await focused('#menu-top-left');
  await Promise.all([press('Enter'), press('ArrowDown')]);
  const place = () =>
    page.locator(entries).evaluateAll(all => all.indexOf(document.activeElement as HTMLElement));
  await expect.poll(place).toBe(1);
});

test('an arrow key in the open list chooses at once, and stops at the ends', async () => {
  await show('wizard');
  const chosen = () => page.textContent('.lu-select__value');
  await page.focus('.lu-select');
  const first = await chosen();
  await press('ArrowDown');
  await focused('.lu-select__list [role=option]');
  await press('ArrowUp');
  expect(await chosen()).toBe(first);
  await press('ArrowDown', 'ArrowDown', 'ArrowDown');
  await expect.poll(chosen).toBe(await visible('.lu-select__list [role=option]').last().textContent());
});

test('a name is committed by leaving its field, but not by the Enter that picks a Chinese word', async () => {
  await show('fields');
  await focused('.lu-name-field input');
  const input = await page.context().newCDPSession(page);
  await input.send('Input.imeSetComposition', { text: 'yu', selectionStart: 2, selectionEnd: 2 });
  await press('Enter', 'Escape');
  await focused('.lu-name-field input');
  await input.send('Input.insertText', { text: '预算' });
  await press('Enter');
  await expect.poll(() => page.textContent('output')).toBe('预算.xlsx');
  await page.focus('.lu-name-field input');
  await press('Escape');
  await expect.poll(() => page.textContent('output')).toBe('-');
});

test('a message waits while the pointer is on it, and one without a duration until it is closed', async () => {
  await page.clock.install();
  await show('overlays');
  await page.click('#sticky');
  await page.click('#messages');
  await seen('.lu-message', 5);
  await visible('.lu-message').nth(1).hover();
  await page.clock.runFor(4000);
  await seen('.lu-message', 2);
  await page.mouse.move(0, 0);
  await page.clock.runFor(2000);
  await seen('.lu-message', 2);
  await page.clock.runFor(1100);
  await seen('.lu-message', 1);
  await page.click('#confirm');
  await page.click('.lu-message__close');
  await seen('.lu-message', 0);
  await seen('.lu-dialog', 1);
});
