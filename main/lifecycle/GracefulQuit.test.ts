import { setTimeout as wait } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { Holdable, Signal } from '../../shell/signal';
import type { ShellPage } from '../../shell/types';
import { GracefulQuit } from './GracefulQuit';

/** An application that notes the end instead of coming to it. */
function application() {
  const quitRequested = new Signal<[Holdable]>();
  const app = {
    ends: 0,
    sessionIsEnding: false,
    quitRequested,
    quit() {
      const request = new Holdable();
      quitRequested.emit(request);
      if (!request.held) app.ends++;
    },
  };
  return app;
}

/** It needs so many steps before it closes, and tells something at each. */
function page(log: string[], name: string, { hangs = false, steps = 0 } = {}): ShellPage {
  const [closed, heard] = [new Signal(), new Signal()];
  return {
    destroyed: false,
    closed,
    heard,
    async closeAfterUnload() {
      log.push(name);
      for (; steps; steps--) {
        await wait(50);
        heard.emit();
      }
      if (!hangs) setImmediate(() => closed.emit());
    },
  } as unknown as ShellPage;
}

function gracefulQuit(
  app: ReturnType<typeof application>,
  log: string[],
  { confirmed = true, busy = false, answered = Promise.resolve(true as const) } = {},
) {
  const quit = new GracefulQuit(
    app,
    {
      isBusy: () => busy,
      begin: () => log.push('begin'),
      hideAndEnd: async () => {
        log.push('end');
        return confirmed;
      },
      changesAnswered: () => answered,
      checkpointSaved: () => log.push('saved'),
    },
    { silenceMs: 100, longestMs: 1000, restMs: 100 },
  );
  quit.installGracefulQuit();
  return quit;
}

const ended = (app: ReturnType<typeof application>) => expect.poll(() => app.ends, { interval: 5 }).toBe(1);

test('pages save, then the engines end, and the client quits once however often it is asked', async () => {
  const [app, log] = [application(), [] as string[]];
  const quit = gracefulQuit(app, log);
  quit.setQuitFlushPages(() => [page(log, 'main page'), page(log, 'other page')]);
  app.quit();
  app.quit();
  expect(app.ends).toBe(0);
  await ended(app);
  expect(log).toEqual(['begin', 'main page', 'other page', 'end', 'saved']);
});

test('a page that hangs does not keep the client from quitting, and unconfirmed engines save nothing', async () => {
  const [app, log] = [application(), [] as string[]];
  const quit = gracefulQuit(app, log, { confirmed: false });
  quit.setQuitFlushPages(() => [page(log, 'hanging page', { hangs: true })]);
  const began = performance.now();
  app.quit();
  await ended(app);
  expect(performance.now() - began).toBeGreaterThan(95);
  expect(log).toEqual(['begin', 'hanging page', 'end']);
});

test('a page that is slow may save to its end', async () => {
  const [app, log] = [application(), [] as string[]];
  const slow = page(log, 'slow page', { steps: 5 });
  slow.closed.on(() => log.push('closed'));
  gracefulQuit(app, log).setQuitFlushPages(() => [slow]);
  app.quit();
  await ended(app);
  expect(log).toEqual(['begin', 'slow page', 'closed', 'end', 'saved']);
});

test('a service that never answers delays the quit up to the limit, and the transfers are saved', async () => {
  const [app, log] = [application(), [] as string[]];
  gracefulQuit(app, log, { busy: true, answered: new Promise(() => {}) });
  const began = performance.now();
  app.quit();
  await ended(app);
  expect(performance.now() - began).toBeGreaterThan(95);
  expect(log).toEqual(['begin', 'end', 'saved']);
});

test('without pages the first request passes, unless something else has to end', async () => {
  const [app, log] = [application(), [] as string[]];
  gracefulQuit(app, log);
  app.quit();
  expect([app.ends, log]).toEqual([1, []]);

  const busyApp = application();
  gracefulQuit(busyApp, log, { busy: true });
  busyApp.quit();
  expect(busyApp.ends).toBe(0);
  await ended(busyApp);
  expect(log).toEqual(['begin', 'end', 'saved']);
});
