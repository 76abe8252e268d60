import path from 'node:path';
import { Message, sessionBus } from 'dbus-next';
import { expect, test, vi } from 'vitest';
import { patience } from '../../../e2e/patience';
import { TestBrowser } from '../../../e2e/testBrowser';
import { hasBusDaemon, TestBus } from '../../../e2e/testBus';
import { Bus } from '../bus';
import { Extension } from '../extension';
import { DesktopSystem } from './system';

test.skipIf(!hasBusDaemon)(
  'the system tells when it goes to sleep and wakes up',
  async ({ onTestFinished }) => {
    const testBus = await TestBus.start();
    const log = { info() {}, warn: vi.fn(), error: vi.fn() };
    const open = () => sessionBus({ busAddress: testBus.address });
    const systemBus = new Bus({ name: 'system', open, log });
    const login = open();
    await login.requestName('org.freedesktop.login1');
    onTestFinished(async () => {
      await systemBus.close();
      login.disconnect();
      testBus.stop();
    });

    const extension = new Extension('');
    const pointer = async () => ({ x: 0, y: 0 });
    const system = new DesktopSystem({ name: 'Test', extension, systemBus, pointer, log });
    const heard: string[] = [];
    system.suspending.on(() => heard.push('suspending'));
    system.resumed.on(() => heard.push('resumed'));
    await vi.waitFor(async () => {
      for (const starts of [true, false])
        login.send(
          Message.newSignal(
            '/org/freedesktop/login1',
            'org.freedesktop.login1.Manager',
            'PrepareForSleep',
            'b',
            [starts],
          ),
        );
      await new Promise(resolve => setTimeout(resolve, 20));
      // The first that is heard may be the second that was sent.
      expect(heard.join()).toContain('suspending,resumed');
    }, patience);
    expect(log.warn).not.toHaveBeenCalled();
  },
);

test('without a bus the rest of the system can still be asked', async ({ onTestFinished }) => {
  const browser = await TestBrowser.start();
  onTestFinished(() => browser.close());
  const log = { info() {}, warn: vi.fn(), error: vi.fn() };
  const systemBus = new Bus({
    name: 'system',
    open: () => sessionBus({ busAddress: 'unix:path=/nowhere' }),
    log,
  });
  const extension = new Extension(path.join(import.meta.dirname, '../../extension'));
  const pointer = async () => ({ x: 0, y: 0 });
  const system = new DesktopSystem({ name: 'Test', extension, systemBus, pointer, log });
  await extension.start(browser.protocol);
  expect(await system.workArea()).toEqual({ x: 0, y: 0, width: 1920, height: 1080 });
  expect(log.warn).toHaveBeenCalledTimes(1);
});
