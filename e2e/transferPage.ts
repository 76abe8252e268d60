import type { Frame, Locator } from 'playwright-core';
import { patience } from './patience';

export type TransferTab = '上传' | '下载' | '完成';

/** The page of uploads and downloads, as a person reads it. */
export function transferPage(page: Frame) {
  const tab = (name: TransferTab, count?: number) =>
    page.getByRole('tab', {
      name: count === undefined ? name : `${name} (${count})`,
      exact: count !== undefined,
    });
  const row = (name: string): Locator =>
    page.locator('.transfer-row').filter({ has: page.getByText(name, { exact: true }) });
  return {
    row,
    async open(name: TransferTab): Promise<void> {
      await page.locator('.side-entry', { hasText: '传输' }).click();
      await tab(name).click();
    },
    shows: (text: string) => page.locator('.transfer-row', { hasText: text }).first().waitFor(),
    press: (name: string) => page.getByRole('button', { name, exact: true }).click(),
    /** The first button of this name that is enabled. Answers whether there was one. */
    async pressIfThere(name: string): Promise<boolean> {
      const button = page.getByRole('button', { name, exact: true }).and(page.locator(':enabled')).first();
      try {
        await button.waitFor({ timeout: 500 });
        // A busy page answers a click late.
        await button.click({ timeout: 10_000 });
        return true;
      } catch {
        return false;
      }
    },
    /** Something is on its way. On a slow line its speed may not be known yet. */
    moves: () =>
      page
        .locator('.transfer-row', { hasText: /\d(M|KB)\/s|传输中/ })
        .first()
        .waitFor(),
    /** Nothing of it is left, and nothing has failed. There may be thousands. */
    ends: (name: '上传' | '下载') => tab(name, 0).waitFor({ timeout: 2 * patience }),
    /** Stands among what is completed, and nothing else is left. */
    async finishes(name: string): Promise<void> {
      await row(name).first().waitFor();
      await this.ends('上传');
      await this.ends('下载');
    },
    /** The names of all rows in view that are paused. */
    pausedNames: () =>
      page.locator('.transfer-row', { hasText: '已暂停' }).locator('.transfer-row__name').allTextContents(),
    async percentOf(name: string): Promise<number> {
      const text = await row(name).locator('.transfer-row__size').textContent();
      return Number(/\((\d+)%\)/.exec(text ?? '')?.[1]);
    },
  };
}
