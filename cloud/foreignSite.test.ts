import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { type Browser, chromium } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { commandPath, makeRequest } from '../common/wire/envelope';
import { harbelOrdiskClient } from '../common/wire/harbelOrdiskClient';
import { findChromium } from '../shell/chromium/browser';
import { ordinary, startTestCloud, type TestCloud } from './testCloud';

let cloud: TestCloud;
let browser: Browser;
beforeAll(async () => {
  cloud = await startTestCloud();
  browser = await chromium.launch({ executablePath: findChromium()! });
});
afterAll(async () => {
  await browser?.close();
  cloud?.stop();
});

test('a foreign site in the person’s browser can neither sign in nor change anything', async () => {
  const at = (host: string, path: string) => `http://${host}:${cloud.port}${path}`;
  const site = (path: string) => at('www.harbel.localhost', path);
  const target = encodeURIComponent(encodeURIComponent(site('/yelk_connect')));
  const provider = at('graph.yelk.localhost', `/connect/?redirect_uri=${target}`);
  const { protocol, name, cmd } = harbelOrdiskClient.DiskRecycleClear;
  const clear = JSON.stringify(makeRequest(name, { cmd, uin: '', appid: 1 }, {}));
  const attacks = [
    {
      action: provider,
      field: 'account',
      value: String(ordinary),
    },
    // Sent as plain text, the field's name, a "=" and its value are one JSON record.
    { action: site(commandPath(protocol, name)), field: `${clear.slice(0, -1)},"more":"`, value: '"}' },
    { action: site('/vip'), field: 'offer', value: 'superMember' },
    { action: site('/s/invitation/join'), field: 'any', value: '' },
  ];
  const hostile = createServer((_, response) =>
    response.setHeader('content-type', 'text/html').end('<form method="post"><input type="hidden"></form>'),
  ).listen(0, '127.0.0.1');
  await once(hostile, 'listening');
  const lure = `http://127.0.0.1:${(hostile.address() as AddressInfo).port}/`;
  const page = await browser.newPage();
  const answers: string[] = [];
  page.on('response', response => {
    if (response.request().method() === 'POST') answers.push(`${response.status()}`);
  });
  for (const type of ['application/x-www-form-urlencoded', 'text/plain', 'multipart/form-data']) {
    for (const attack of attacks) {
      await page.goto(lure);
      await page.evaluate(
        ([enctype, { action, field, value }]) => {
          const form = document.forms[0]!;
          Object.assign(form, { action, enctype });
          Object.assign(form.querySelector('input')!, { name: field, value });
          form.submit();
        },
        [type, attack] as const,
      );
      await page.waitForURL(address => address.href !== lure);
    }
  }
  const chosen = async () =>
    (await cloud.client().ask(provider, { method: 'POST', body: `account=${ordinary}` })).headers.location!;
  const jump = new URLSearchParams({
    code: new URL(await chosen()).searchParams.get('code')!,
    s_url: site('/vip'),
  });
  for (const address of [site('/create?type=tdoc'), await chosen(), site(`/jump/?${jump}`)]) {
    await page.goto(lure);
    const answer = page.waitForResponse(address);
    await page.evaluate(address => location.assign(address), address);
    expect((await answer).status(), address).toBe(403);
    await page.waitForURL(address);
  }
  hostile.close();
  expect(answers).toEqual(Array(12).fill('403'));
  expect(await page.context().cookies()).toEqual([]);
});
