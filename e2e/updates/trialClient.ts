import { execFileSync, spawn } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { request as httpRequest } from 'node:http';
import { constants } from 'node:os';
import path from 'node:path';
import { buffer } from 'node:stream/consumers';
import { fileURLToPath } from 'node:url';
import { makeConfig } from '../../common/config';
import { applyGuardDecision } from '../../main/update/applyGuardDecision';
import { createUpdates } from '../../main/update/createUpdates';
import { exitAddress, restartAddress } from '../../main/update/mandatoryUpdatePage';
import { Installation } from '../../main/update/updater/Installation';
import { Holdable, Signal } from '../../shell/signal';
import type { SessionRequest, SessionResponse } from '../../shell/types';

// An installed client that has nothing but its updates. It prints what a person would see, and does what
// TRIAL_STEPS says.

const application = fileURLToPath(new URL('..', import.meta.url));
const installation = Installation.of(application)!;
const { version } = installation.running;
const say = (text: string) => console.log(`${version} ${text}`);
const { TRIAL_DATA: userData = '', TRIAL_STEPS: steps = '', TRIAL_ANSWER: answer = 'exit' } = process.env;
say('begins');

const { VD_START_AGAIN_CODE, VD_QUIT_CODE = '0' } = process.env;
const behaviour = path.join(application, 'behaviour');
if (existsSync(behaviour)) {
  const codes = {
    throws: 1,
    ends: 0,
    'starts again': VD_START_AGAIN_CODE,
    quits: VD_QUIT_CODE,
    'is asked to end': 128 + constants.signals.SIGTERM,
  };
  const does = readFileSync(behaviour, 'utf8');
  const code = codes[does as keyof typeof codes];
  if (code !== undefined) process.exit(Number(code));
  if (does === 'is slow') workAmongOthers();
  else await new Promise(() => setInterval(() => {}, 1000));
}

/** As on a slow machine: for four seconds ten other programs want the same core. */
function workAmongOthers(): void {
  execFileSync('taskset', ['-apc', '0', String(process.pid)]);
  for (let others = 10; others > 0; others--) spawn('timeout', ['4', 'yes'], { stdio: 'ignore' });
  while (performance.now() < 4000);
}

let startsAgain = false;
const app = {
  version,
  folder: () => userData,
  pages: () => [],
  pageGone: new Signal<[page: unknown]>(),
  willQuit: new Signal(),
  relaunch() {
    startsAgain = true;
  },
  quit() {
    app.willQuit.emit();
    if (answer === 'fail') process.exit(1);
    process.exit(Number(startsAgain ? VD_START_AGAIN_CODE : VD_QUIT_CODE));
  },
};

/** Shows nothing, and is answered at once. */
function createWindow() {
  const page = {
    focus() {},
    loadFailed: new Signal(),
    navigationWanted: new Signal<[navigation: Holdable, url: string]>(),
    load(html: string) {
      say(`window ${/<p>(.*?)</.exec(decodeURIComponent(html))![1]}`);
      if (answer === 'crash') setImmediate(() => app.pageGone.emit(page));
      const address = answer === 'restart' ? restartAddress : exitAddress;
      setImmediate(() => page.navigationWanted.emit(new Holdable(), address));
    },
  };
  return { page, closed: new Signal(), closeRequested: new Signal(), readyToShow: new Signal() };
}

async function send({ url, headers, signal, redirect }: SessionRequest): Promise<SessionResponse> {
  const { hostname, port, pathname, search } = new URL(url);
  const sent = httpRequest({
    host: '127.0.0.1',
    port,
    path: pathname + search,
    headers: { ...headers, host: `${hostname}:${port}` },
    signal,
  });
  const response = await new Promise<import('node:http').IncomingMessage>((resolve, reject) => {
    sent.on('response', resolve).on('error', reject).end();
  });
  const { statusCode = 0, headers: answered } = response;
  if (answered.location) await redirect?.(answered.location);
  return {
    url,
    status: statusCode,
    headers: answered as Record<string, string>,
    body: await buffer(response),
  };
}

const shell = {
  app,
  session: { request: send },
  windows: { all: () => [], focused: () => null, create: createWindow, shown: new Signal() },
  dialogs: { message: async ({ message }: { message: string }) => say(`box ${message}`) },
};
const settings = { getAutoUpdate: () => !process.env.TRIAL_ASKS_FOR_UPDATES, getLanguage: () => 'zh-CN' };
const needs = {
  shell,
  registry: { push() {} },
  config: makeConfig(Number(process.env.VD_CLOUD_PORT)),
  credentials: { loadCredential: () => null },
  deviceId: { loadOrCreateDeviceId: () => 'trial' },
  settings,
  quit: { setQuitting() {} },
  installation,
  icon: '',
  lookFolder: path.join(application, 'look'),
  theme: () => 'light',
  frameColour: () => '',
} as unknown as Parameters<typeof createUpdates>[0];
const { upgradeService, optionalUpdate, runVersionGuard } = createUpdates(needs);

if (await upgradeService.initUpgradeService()) {
  await upgradeService.confirmStart();
  await upgradeService.tellFailedUpdate();
  say('runs');
  for (const step of steps.split(' ').filter(Boolean)) await take(step);
  say(`rests, ${optionalUpdate.getState().status}`);
}

async function take(step: string): Promise<void> {
  try {
    // As each start looks for updates, without waiting for them.
    if (step === 'look') await applyGuardDecision(await runVersionGuard(), upgradeService);
    if (step === 'check') say(`check ${JSON.stringify(await upgradeService.checkForUpdatesSilent())}`);
    // People click again when nothing happens at once.
    if (step === 'manual') await Promise.all([upgradeService.manualCheck(), upgradeService.manualCheck()]);
    if (step === 'download') await optionalUpdate.download();
    if (step === 'install') optionalUpdate.quitAndInstall();
    if (step === 'all') {
      await Promise.all([
        upgradeService.manualCheck(),
        upgradeService.manualCheck(),
        upgradeService.checkForUpdates().then(() => optionalUpdate.download()),
      ]);
    }
  } catch (error) {
    say(`${step} fails: ${(error as Error).message}`);
  }
}
