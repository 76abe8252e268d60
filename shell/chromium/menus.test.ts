import path from 'node:path';
import { sessionBus } from 'dbus-next';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { patience } from '../../e2e/patience';
import { TestBrowser } from '../../e2e/testBrowser';
import { hasBusDaemon, TestBus } from '../../e2e/testBus';
import { TrayHost } from '../../e2e/trayHost';
import { Bus } from './bus';
import { Extension } from './extension';
import type { Accelerator } from './keys';
import { Menus } from './menus';

const icon = path.join(import.meta.dirname, '../../resources/trayIcon.ico');
const log = { info() {}, warn: vi.fn(), error: vi.fn() };
const extension = new Extension(path.join(import.meta.dirname, '../extension'));
let browser: TestBrowser;

beforeAll(async () => {
  browser = await TestBrowser.start();
  await extension.start(browser.protocol);
});

afterAll(() => browser.close());

function menusOn(busAddress: string): { menus: Menus; accelerators: Accelerator[]; bus: Bus } {
  const accelerators: Accelerator[] = [];
  const bus = new Bus({ name: 'session', open: () => sessionBus({ busAddress }), log });
  const setAccelerators = (list: Accelerator[]) => accelerators.splice(0, Infinity, ...list);
  return {
    menus: new Menus({ name: 'Test', sessionBus: bus, extension, setAccelerators, log }),
    accelerators,
    bus,
  };
}

test.skipIf(!hasBusDaemon)(
  'a tray that comes late shows the icon, and its clicks arrive',
  async ({ onTestFinished }) => {
    const testBus = await TestBus.start();
    const { menus, bus } = menusOn(testBus.address);
    const heard: string[] = [];
    const action = (label: string, enabled = true) => ({
      kind: 'action' as const,
      label,
      enabled,
      click: () => heard.push(label),
    });
    const menu = [action('显示'), { kind: 'separator' as const }, action('Version_1', false), action('Quit')];
    const tray = menus.createTray({ icon, tooltip: 'Harbel', menu });
    tray.clicked.on(() => heard.push('icon'));
    await expect.poll(() => log.warn).toHaveBeenCalledTimes(1);
    expect(await menus.hasTray()).toBe(false);

    const host = await TrayHost.start(testBus.address);
    onTestFinished(async () => {
      host.stop();
      await bus.close();
      testBus.stop();
    });
    const item = await vi.waitFor(async () => {
      const [item] = await host.items();
      expect(item).toBeDefined();
      return item!;
    }, patience);
    expect(await menus.hasTray()).toBe(true);
    expect(await item.property('Title')).toBe('Harbel');
    const [width, height, pixels] = (await item.property<[number, number, Buffer][]>('IconPixmap'))[0]!;
    expect(pixels).toHaveLength(width * height * 4);
    expect(await item.entries()).toMatchObject([
      { label: '显示', enabled: true },
      { label: 'Version_1', enabled: false },
      { label: 'Quit', enabled: true },
    ]);

    await item.click();
    await item.clickEntry('Quit');
    await item.clickEntry('Version_1');
    expect(heard).toEqual(['icon', 'Quit']);

    tray.destroy();
    await expect.poll(() => host.items()).toEqual([]);
    menus.createTray({ icon, tooltip: 'Again', menu: [] });
    const [next] = await vi.waitFor(async () => {
      const items = await host.items();
      expect(items).toHaveLength(1);
      return items;
    }, patience);
    expect(await next!.property('Title')).toBe('Again');
    expect(log.warn).toHaveBeenCalledTimes(1);
  },
);

test('the keys of a menu that nobody sees work, whatever its depth', () => {
  const { menus, accelerators } = menusOn('unix:path=/nowhere');
  const pressed = vi.fn();
  menus.setApplicationMenu([
    {
      kind: 'submenu',
      label: 'View',
      items: [
        { kind: 'role', role: 'copy', label: 'Copy' },
        { kind: 'action', label: 'Refresh', key: 'CommandOrControl+R', click: pressed },
        { kind: 'action', label: 'Off', key: 'CommandOrControl+O', enabled: false, click: pressed },
      ],
    },
  ]);
  expect(accelerators.map(({ key }) => key)).toEqual(['CommandOrControl+R']);
  accelerators[0]!.press();
  expect(pressed).toHaveBeenCalledTimes(1);
});
