import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import x11, { type XClient } from 'x11';
import { Program } from '../../e2e/program';
import { X11, type XWindow } from './x11';

let server: Program;
beforeAll(async () => {
  server = new Program('Xvfb', ['-displayfd', '1', '-nolisten', 'tcp'], process.env);
  const [, number] = await server.prints(/^(\d+)$/m);
  vi.stubEnv('DISPLAY', `:${number}`);
});
afterAll(() => server?.kill());

test('a tooltip is no window that has come on the screen', async () => {
  const mapped: XWindow[] = [];
  (await X11.connect()).mapped.on(window => mapped.push(window));
  const [client, root] = await new Promise<[XClient, XWindow]>((resolve, reject) =>
    x11.createClient((error, display) =>
      error ? reject(error) : resolve([display.client, display.screen[0]!.root]),
    ),
  );
  const open = (overrideRedirect: boolean) => {
    const window = client.AllocID();
    client.CreateWindow(window, root, 0, 0, 100, 50, 0, 0, 0, 0, { overrideRedirect });
    client.MapWindow(window);
    return window;
  };
  open(true);
  const window = open(false);
  // The server tells it twice where no window manager steps in.
  await expect.poll(() => [...new Set(mapped)]).toEqual([window]);
});
