import { expect, test } from 'vitest';
import { startTestCloud } from '../cloud/testCloud';
import { startBrowser } from './startBrowser';

test('a text that the browser brings back replaces none that nobody has seen, and no unsaved one closes without a question', async () => {
  const [cloud, browser] = await Promise.all([startTestCloud(), startBrowser()]);
  const user = await cloud.user();
  const url = (await user.ask('/create?type=tdoc')).headers.location!;
  const context = await browser.newContext({ viewport: { width: 800, height: 600 } });
  await context.addCookies([...user.cookies].map(([name, value]) => ({ name, value, url })));
  const [one, two] = [await context.newPage(), await context.newPage()];
  await one.goto(url);
  await one.fill('textarea', 'mine');
  await one.goto('about:blank');
  await two.goto(url);
  const theirs = `two\nlines, one of them long${' and longer'.repeat(100)}`;
  await two.fill('textarea', theirs);
  await Promise.all([two.waitForEvent('load'), two.click('button')]);
  await Promise.all([two.waitForEvent('close'), two.close({ runBeforeUnload: true })]);
  await one.goBack();
  await one.click('button');
  expect(await one.textContent('pre')).toBe(theirs);
  expect(await one.inputValue('textarea')).toBe('mine');
  expect(await one.evaluate(() => document.documentElement.scrollWidth)).toBe(800);
  await context.setOffline(true);
  await one.click('button');
  await one.getByText('No connection').waitFor();
  await context.setOffline(false);
  await one.route(url, () => {});
  // No words go with the page, and whoever stops it can write on.
  await one.focus('textarea');
  const save = () => document.forms[0]!.requestSubmit();
  await Promise.all([one.waitForRequest(url), one.evaluate(save)]);
  await one.keyboard.type('lost');
  await (await context.newCDPSession(one)).send('Page.stopLoading');
  expect(await one.inputValue('textarea')).toBe('mine');
  await one.fill('textarea', 'mine, too');
  // Nothing is saved as long as there is no answer.
  await Promise.all([one.waitForRequest(url), one.click('button', { noWaitAfter: true })]);
  const question = one.waitForEvent('dialog');
  await one.close({ runBeforeUnload: true });
  expect((await question).type()).toBe('beforeunload');
  await browser.close();
  cloud.stop();
});
