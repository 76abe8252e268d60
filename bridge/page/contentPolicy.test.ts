import { mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { expect, test } from 'vitest';
import { defaultCloudPort, makeConfig } from '../../common/config';
import { startBrowser } from '../../e2e/startBrowser';
import { contentPolicy } from './contentPolicy';

test('a picture that the service names with http comes over https', async () => {
  const config = makeConfig(defaultCloudPort, { webDomain: 'drive.example' });
  const file = path.join(mkdtempSync(path.join(tmpdir(), 'harbel-policy-')), 'index.html');
  const policy = `<meta http-equiv="Content-Security-Policy" content="${contentPolicy('index.html', config)}">`;
  writeFileSync(file, `${policy}<img src="http://cover.drive.example/a.svg">`);
  const browser = await startBrowser();
  try {
    const page = await browser.newPage();
    const picture = {
      contentType: 'image/svg+xml',
      body: '<svg xmlns="http://www.w3.org/2000/svg" width="7"/>',
    };
    await page.route('https://cover.drive.example/a.svg', route => route.fulfill(picture));
    await page.goto(pathToFileURL(file).href);
    expect(await page.evaluate('document.images[0].naturalWidth')).toBe(7);
  } finally {
    await browser.close();
  }
});

test('pages show what the service keeps outside its own domain', () => {
  const config = makeConfig(0, { makerDomain: 'maker.test', storageHosts: ['files.test'] });
  const policy = contentPolicy('index.html', config);
  expect(policy).toMatch(/img-src [^;]*files\.test:\* [^;]*maker\.test/);
  expect(policy).toMatch(/frame-src [^;]*files\.test/);
});
