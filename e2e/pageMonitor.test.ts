import type { Frame } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { CloudClient } from '../cloud/client/CloudClient';
import type { StoredReport } from '../cloud/collectors/ReportTable';
import { demoAccount } from './client';
import { Machine } from './machine';

let machine: Machine;
let cloud: CloudClient;
beforeAll(async () => {
  machine = await Machine.start();
  cloud = machine.cloudClient();
  await cloud.signIn(demoAccount);
  const plugins = ['pv', 'session', 'api', 'asset_speed', 'error', 'page_performance', 'web_vitals'];
  const sampleMap = Object.fromEntries(plugins.map(name => [name, 100]));
  await cloud.control('PUT', 'collectors', { sampleMap });
});
afterAll(() => machine?.stop());

/** Of the page, oldest first. */
const reports = async () => ((await cloud.control('GET', 'reports?source=page')) as StoredReport[]).reverse();
const named = async (name: string) => (await reports()).filter(report => report.name === name);

const goTo = async (page: Frame, name: string, route: string) => {
  await page.getByRole('button', { name, exact: true }).first().click();
  const seen = async () => (await named('spa')).map(({ fields }) => fields.from);
  await expect.poll(seen).toContain(`index.html#${route}`);
};

test('a visit is told with its views and clicks, and one failure only so many times', async () => {
  const client = await machine.startClient();
  const page = await client.enter();
  await goTo(page, '照片', '/album');
  await goTo(page, '回收站', '/files/recycle');
  await page.evaluate(() => {
    for (let times = 0; times < 10_000; times++) {
      setTimeout(() => {
        throw new Error('again and again');
      });
    }
  });
  await expect.poll(async () => (await named('error')).length).toBe(60);
  await client.quit();

  await expect.poll(async () => (await named('session/session')).length).toBe(2);
  expect((await named('dau')).length).toBe(1);
  const views = (await named('session/view')).map(({ fields }) => {
    const { id, view_url } = fields.view as Record<string, string>;
    return { id, view_url, is_active: fields.is_active };
  });
  const opened = views.filter(({ is_active }) => is_active);
  expect(opened.map(({ view_url }) => view_url)).toEqual(
    expect.arrayContaining(['index.html#/album', 'index.html#/files/recycle']),
  );
  expect(new Set(opened.map(({ id }) => id))).toEqual(
    new Set(views.filter(({ is_active }) => !is_active).map(({ id }) => id)),
  );
  const [click] = await named('session/action');
  expect(click!.fields).toMatchObject({ duration: expect.any(Number), action: { action_name: 'page' } });
});

test('a client that is only opened and closed tells how fast it showed something', async () => {
  const client = await machine.startClient();
  const page = await client.page('index');
  await page.locator('.storage-button').waitFor();
  await page.evaluate(
    () =>
      new Promise((resolve, reject) => {
        const paints = () => JSON.stringify(performance.getEntriesByType('paint'));
        setTimeout(() => reject(new Error(`${document.visibilityState}, painted: ${paints()}`)), 60_000);
        const observer = new PerformanceObserver(() => requestIdleCallback(resolve, { timeout: 1000 }));
        observer.observe({ type: 'largest-contentful-paint', buffered: true });
      }),
  );
  const before = (await named('webVitals')).length;
  await client.quit();
  await expect.poll(async () => (await named('webVitals')).length).toBe(before + 1);
  const { FCP, LCP } = (await named('webVitals')).at(-1)!.fields;
  expect([Number(FCP) > 0, Number(LCP) > 0]).toEqual([true, true]);
});
