import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { type Browser, chromium, type Locator, type Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { patience } from '../../../e2e/patience';
import { createShell } from '../../createShell';
import type { MessageOptions } from '../../types';

const folder = mkdtempSync(path.join(tmpdir(), 'harbel-dialogs-'));
const files = path.join(folder, 'files');
mkdirSync(path.join(files, '工作'), { recursive: true });
for (const name of ['a1.jpg', 'a2.JPG', 'a10.jpg', 'b.txt']) writeFileSync(path.join(files, name), name);
writeFileSync(path.join(folder, 'bridge.js'), '');

const shell = createShell({
  name: 'Test',
  version: '1.0.0',
  userData: path.join(folder, 'data'),
  pagesFolder: folder,
  pageScript: path.join(folder, 'bridge.js'),
  shellPages: path.resolve('dist/shell'),
  startCommand: [],
  headless: true,
  debuggingPort: 0,
  language: () => 'en-US',
  theme: () => 'dark',
  log: { info() {}, warn() {}, error: console.error },
});
let browser: Browser;

beforeAll(async () => {
  await shell.app.takeSingleInstanceLock();
  const port = await vi.waitFor(() => {
    const written = readFileSync(path.join(folder, 'data/browser/DevToolsActivePort'), 'utf8');
    // The browser makes the file before it writes to it.
    expect(written).toContain('\n');
    return written.split('\n')[0];
  }, patience);
  browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
  for (const context of browser.contexts()) context.setDefaultTimeout(patience);
});

afterAll(async () => {
  const ended = new Promise<void>(resolve => {
    vi.spyOn(process, 'exit').mockImplementation(() => resolve() as never);
  });
  shell.app.quit();
  await ended;
  rmSync(folder, { recursive: true, force: true });
});

const answeredPages = new Set<Page>();

async function dialogPage(): Promise<Page> {
  const page = await vi.waitFor(() => {
    const pages = browser.contexts().flatMap(context => context.pages());
    const found = pages.find(page => page.url().endsWith('/dialog.html') && !answeredPages.has(page));
    expect(found).toBeDefined();
    return found!;
  }, patience);
  answeredPages.add(page);
  await page.locator('#root > *').waitFor();
  expect(await page.evaluate(() => getComputedStyle(document.body).colorScheme)).toBe('dark');
  return page;
}

/** The last key closes the dialog, sometimes before it is released. */
async function press(page: Page, ...keys: string[]): Promise<void> {
  for (const key of keys) await page.keyboard.press(key).catch(() => {});
}

/** As with the last key. */
async function clickLast(page: Page, name: string): Promise<void> {
  await page
    .getByRole('button', { name })
    .click()
    .catch(() => {});
}

const question: MessageOptions = {
  type: 'question',
  message: 'Delete <b>it</b>?',
  buttons: ['Delete', 'Keep'],
  defaultButton: 1,
  cancelButton: 1,
};

for (const { when, keys, options, answer } of [
  { when: 'Enter presses its main button', keys: ['Enter'], options: { defaultButton: 0 }, answer: 0 },
  { when: 'Tab leads to the other', keys: ['Shift+Tab', 'Enter'], options: {}, answer: 0 },
  { when: 'Escape cancels it', keys: ['Escape'], options: { defaultButton: 0 }, answer: 1 },
]) {
  test(`a message is answered: ${when}`, async () => {
    const answered = shell.dialogs.message({ ...question, ...options });
    const page = await dialogPage();
    expect(await page.getByText('Delete <b>it</b>?').isVisible()).toBe(true);
    await press(page, ...keys);
    expect(await answered).toBe(answer);
  });
}

test('a dialog ends with the window that it belongs to', async () => {
  const size = { width: 400, height: 300 };
  const parent = shell.windows.create({
    ...size,
    title: 'Parent',
    background: '#ffffff',
    content: 'outside',
  });
  const answered = shell.dialogs.message(question, parent);
  await dialogPage();
  parent.destroy();
  expect(await answered).toBe(1);
});

test('several files of a kind are opened with the keys alone', async () => {
  const answered = shell.dialogs.open({
    defaultPath: files,
    filters: [{ name: 'Images', extensions: ['jpg'] }],
    wanted: 'files',
  });
  const page = await dialogPage();
  expect(await page.getByRole('option').allTextContents()).toEqual(['工作', 'a1.jpg', 'a2.JPG', 'a10.jpg']);
  await press(page, 'a', 'ArrowDown', 'Shift+ArrowDown', 'Enter');
  expect(await answered).toEqual([path.join(files, 'a2.JPG'), path.join(files, 'a10.jpg')]);
});

test('files are saved in the folder that is shown', async () => {
  const answered = shell.dialogs.open({ defaultPath: files, wanted: 'folderToSaveIn' });
  await clickLast(await dialogPage(), 'Choose');
  expect(await answered).toEqual([files]);
});

for (const { how, act } of [
  { how: 'selecting it', act: (folder: Locator) => folder.click() },
  { how: 'going into it', act: (folder: Locator) => folder.dblclick() },
]) {
  test(`a folder is uploaded only after ${how}`, async () => {
    const answered = shell.dialogs.open({ defaultPath: files, wanted: 'foldersToUpload' });
    const page = await dialogPage();
    expect(await page.title()).toBe('Choose the folder to upload');
    const upload = page.getByRole('button', { name: 'Upload' });
    expect(await upload.isDisabled()).toBe(true);
    await act(page.getByRole('option', { name: '工作' }));
    await clickLast(page, 'Upload “工作”');
    expect(await answered).toEqual([path.join(files, '工作')]);
  });
}

test('a step back up chooses no folder for an upload', async () => {
  const answered = shell.dialogs.open({ defaultPath: files, wanted: 'foldersToUpload' });
  const page = await dialogPage();
  await page.getByRole('option', { name: '工作' }).dblclick();
  await page.getByRole('listbox', { name: path.join(files, '工作') }).waitFor();
  await page.getByRole('button', { name: 'Parent folder' }).click();
  await page.getByRole('option', { name: '工作' }).waitFor();
  expect(await page.getByRole('button', { name: 'Upload' }).isDisabled()).toBe(true);
  await press(page, 'Escape');
  expect(await answered).toEqual([]);
});

test('a file is replaced only after a question, and a new folder takes it instead', async () => {
  const answered = shell.dialogs.save({ defaultPath: path.join(files, 'b.txt') });
  const page = await dialogPage();
  await press(page, 'Enter');
  await page.getByRole('dialog', { name: '“b.txt” already exists' }).waitFor();
  await press(page, 'Escape');
  await page.getByRole('button', { name: 'New folder' }).click();
  await page.getByRole('textbox', { name: 'New folder' }).fill('new');
  await press(page, 'Enter');
  await page.getByRole('listbox', { name: path.join(files, 'new') }).waitFor();
  await page.getByRole('textbox', { name: 'File name' }).fill('c.txt');
  await press(page, 'Enter');
  expect(await answered).toBe(path.join(files, 'new/c.txt'));

  const replacing = shell.dialogs.save({ defaultPath: path.join(files, 'b.txt') });
  const next = await dialogPage();
  await press(next, 'Enter');
  await clickLast(next, 'Replace');
  expect(await replacing).toBe(path.join(files, 'b.txt'));
});
