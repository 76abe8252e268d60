import { once } from 'node:events';
import { type AddressInfo, connect, createServer } from 'node:net';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import x11, { type XClient } from 'x11';
import { Program } from '../../../e2e/program';
import type { BrowserBounds } from './browserBounds';
import { X11, type XWindow } from './x11';
import { X11Window } from './x11Window';

let server: Program;
beforeAll(async () => {
  server = new Program('Xvfb', ['-displayfd', '1', '-nolisten', 'tcp'], process.env);
  const [, number] = await server.prints(/^(\d+)$/m);
  vi.stubEnv('DISPLAY', `:${number}`);
});
afterAll(() => server?.kill());

/** Another program on the display, and the windows that the shell has seen come on the screen. */
async function startProgram() {
  const mapped: XWindow[] = [];
  (await X11.connect()).mapped.on(window => mapped.push(window));
  const [client, root] = await new Promise<[XClient, XWindow]>((resolve, reject) =>
    x11.createClient((error, display) =>
      error ? reject(error) : resolve([display.client, display.screen[0]!.root]),
    ),
  );
  const create = (overrideRedirect: boolean) => {
    const window = client.AllocID();
    client.CreateWindow(window, root, 0, 0, 100, 50, 0, 0, 0, 0, { overrideRedirect });
    return window;
  };
  return { mapped, client, root, create };
}

test('a tooltip is no window that has come on the screen', async () => {
  const { mapped, client, create } = await startProgram();
  const open = (overrideRedirect: boolean) => {
    const window = create(overrideRedirect);
    client.MapWindow(window);
    return window;
  };
  open(true);
  const window = open(false);
  // The server tells it twice where no window manager steps in.
  await expect.poll(() => [...new Set(mapped)]).toEqual([window]);
});

test('a window is seen though the window manager was quicker', async () => {
  const { mapped, client, create } = await startProgram();
  const frame = create(true);
  client.MapWindow(frame);
  const window = create(false);
  client.ReparentWindow(window, frame, 0, 0);
  client.MapWindow(window);
  await expect.poll(() => mapped).toEqual([window]);
});

test('a server that hangs up before the first word is called again', async ({ onTestFinished }) => {
  const socket = `/tmp/.X11-unix/X${process.env.DISPLAY!.slice(1)}`;
  let calls = 0;
  const door = createServer(call => {
    if (++calls === 1) call.resetAndDestroy();
    // The display may end before the line does.
    else call.pipe(connect(socket).on('error', () => {})).pipe(call);
  }).listen(0, '127.0.0.1');
  await once(door, 'listening');
  const display = process.env.DISPLAY;
  vi.stubEnv('DISPLAY', `127.0.0.1:${(door.address() as AddressInfo).port - 6000}`);
  onTestFinished(() => {
    vi.stubEnv('DISPLAY', display);
    door.close();
  });
  expect(await (await X11.connect()).pointer()).toMatchObject({ x: expect.any(Number) });
});

test('a window has no least size that the screen has no room for', async () => {
  const { client, root, create } = await startProgram();
  const x11 = await X11.connect();
  const room = { width: 900, height: 500 };
  await x11.setNumbers(root, '_NET_WORKAREA', 'CARDINAL', [0, 0, room.width, room.height]);
  const bounds = { x: 0, y: 0, width: 1280, height: 800 };
  const browser = { get: async () => ({ ...bounds }), set: async (to: object) => Object.assign(bounds, to) };
  const id = create(false);
  const window = new X11Window(x11, id, browser as unknown as BrowserBounds, async () => 1);
  const minimum = { width: 960, height: 600 };
  await window.setRights({ minimum, resizable: true, minimizable: true, maximizable: true });
  await window.show(false);
  expect(bounds).toMatchObject(room);
  const normalHints = 40;
  const hints = await new Promise<Buffer>((resolve, reject) =>
    client.GetProperty(0, id, normalHints, 0, 0, 18, (error, { data }) =>
      error ? reject(error) : resolve(data),
    ),
  );
  expect({ width: hints.readUInt32LE(20), height: hints.readUInt32LE(24) }).toEqual(room);
});

test('a program forgets what was selected in it, and nothing of another one', async () => {
  const { client, create } = await startProgram();
  const other = await startProgram();
  const x11 = await X11.connect();
  const primary = 1;
  const owner = () =>
    new Promise((resolve, reject) =>
      client.GetSelectionOwner(primary, (error, found) => (error ? reject(error) : resolve(found))),
    );
  const [window, selecting] = [create(false), create(false)];
  const elsewhere = other.create(false);
  other.client.SetSelectionOwner(elsewhere, primary);
  await expect.poll(owner).toBe(elsewhere);
  x11.forgetSelection(window);
  // Each is answered after what was sent before it.
  for (let question = 0; question < 2; question++) await x11.pointer();
  expect(await owner()).toBe(elsewhere);
  client.SetSelectionOwner(selecting, primary);
  await expect.poll(owner).toBe(selecting);
  x11.forgetSelection(window);
  await expect.poll(owner).toBe(0);
});
