import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { channelKinds, channels } from '../bridge/channels';
import { bootstrap } from '../main/bootstrap';
import { createHost } from '../main/createHost';
import { Monitor } from '../main/monitor/Monitor';
import { openShell } from '../main/openShell';
// The client loads these late: the test could be over by then.
import '../shell/chromium/tray/statusItem';
import '../shell/chromium/tray/trayMenu';
import { dist } from './machine';

/** Pages draw and move the title bar on Windows alone. */
const onlyOnWindows = [channels.window.startDragging, channels.window.stopDragging];

test('every operation that wants a handler has one', async () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'harbel-host-'));
  vi.stubGlobal('__APP_VERSION__', '1.0.0');
  const userData = path.join(folder, 'HarbelDesktop');
  const place = { application: dist, userData, headless: true };
  const host = createHost({
    ...place,
    shell: openShell(place, { language: () => 'zh-CN', theme: () => 'light' }),
    logFolder: path.join(userData, 'logs'),
    monitor: new Monitor(),
  });
  onTestFinished(async () => {
    const ended = new Promise(resolve => {
      vi.spyOn(process, 'exit').mockImplementation(code => resolve(code) as never);
    });
    host.shell.app.quit();
    await ended;
    rmSync(folder, { recursive: true, maxRetries: 10 });
  });
  // A signed-in start leads straight to the main window, which brings handlers of its own.
  host.credentials.saveCredential({ uid: '1', uidKey: 'key' });
  await bootstrap(host);

  const wanted = [...channelKinds]
    .filter(([, kinds]) => kinds.some(kind => kind === 'request' || kind === 'send' || kind === 'sync'))
    .map(([channel]) => channel);
  const without = wanted.filter(channel => !host.registry.isServed(channel));
  const known = process.platform === 'win32' ? [] : onlyOnWindows;
  expect(without.sort()).toEqual([...known].sort());
});
