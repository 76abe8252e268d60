import { existsSync, mkdirSync, mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, test } from 'vitest';
import { checkLegacyWindowsClient, uninstallerOf } from './checkLegacyWindowsClient';
import { cleanupLegacyMacClient } from './cleanupLegacyMacClient';
import type { LegacyMachine } from './LegacyMachine';

/** A machine of another kind that writes down what would happen to it. */
function machineWith(answers: Record<string, string>, more: Partial<LegacyMachine> = {}) {
  const home = mkdtempSync(path.join(tmpdir(), 'harbel-legacy-'));
  const done: string[] = [];
  const machine: LegacyMachine = {
    platform: 'darwin',
    userData: path.join(home, 'HarbelDesktop'),
    appData: home,
    application: '/Applications/New.app/Contents/Resources',
    version: '2.0.0.5',
    run(command, args) {
      const line = [command, ...args.filter(arg => arg !== '-e')].join(' ');
      const answer = Object.entries(answers).find(([beginning]) => line.startsWith(beginning))?.[1];
      if (answer === undefined) done.push(`${command} ${args.at(-1)}`);
      return answer ?? '';
    },
    start: async program => done.push(program),
    signal: (pid, signal) => void (signal && done.push(`${signal} ${pid}`)),
    sleep() {},
    ask: async () => 1,
    isPromptOn: async () => true,
    report: event => done.push(event),
    ...more,
  };
  return { machine, done, home };
}

test('the earlier client goes from a Mac, and this one stays', () => {
  const own = process.pid;
  const { machine, done, home } = machineWith({
    pgrep: `${own}\n70001\n70002\n`,
    'ps -axo': `${own} 1\n70001 ${own}\n70002 1\n1 0\n`,
    mdfind: [
      '/Applications/New.app',
      '/Applications/Old "one".app',
      '/Applications/Copy.app',
      '/Applications/Unknown.app',
      '/Users/a/Downloads/Old.app',
    ].join('\n'),
    'defaults read /Applications/Old': '1.9.0\n',
    'defaults read /Applications/Copy': '2.0.0.5\n',
    'defaults read /Applications/Unknown': '\n',
  });
  const data = path.join(home, 'Harbel');
  mkdirSync(data);
  cleanupLegacyMacClient(machine);
  expect(done).toEqual([
    'SIGTERM 70002',
    'SIGKILL 70002',
    'legacy_process_killed',
    'osascript /Applications/Old "one".app',
    'legacy_app_removed',
    `osascript ${data}`,
    'security mac.harbel.credential',
    'defaults kLastLoginAccount',
    'defaults kHistoryLoginedAccounts',
    'defaults __HBProxyConfigKey__',
    'legacy_cleanup_done',
  ]);
  done.length = 0;
  cleanupLegacyMacClient(machine);
  expect(done).toEqual([]);
});

test('a data folder that this client uses is left alone', () => {
  for (const used of ['Harbel', 'Harbel/deeper', '.']) {
    const { machine, done, home } = machineWith({ mdfind: '' });
    mkdirSync(path.join(home, 'Harbel'));
    cleanupLegacyMacClient({ ...machine, userData: path.join(home, used) });
    expect(done.filter(line => line.startsWith('osascript'))).toEqual([]);
    expect(existsSync(path.join(home, 'Harbel'))).toBe(true);
  }
});

test('on Windows people are asked once, where that is allowed', async () => {
  const registry = { 'reg query': '    InstallLocation    REG_SZ    C:\\Program Files\\Old\r\n' };
  for (const { answers, isPromptOn = async () => true, pressed = 1, ends } of [
    { answers: {}, ends: 'legacy_not_found' },
    { answers: registry, isPromptOn: async () => false, ends: 'legacy_detected' },
    { answers: registry, isPromptOn: () => Promise.reject(new Error('offline')), ends: 'legacy_detected' },
    { answers: registry, ends: 'legacy_uninstall_skipped' },
    { answers: registry, pressed: 0, ends: 'legacy_uninstall_failed' },
  ]) {
    const { machine, done } = machineWith(answers, {
      platform: 'win32',
      isPromptOn,
      ask: async () => pressed,
    });
    await checkLegacyWindowsClient(machine);
    expect(done.at(-1)).toBe(ends);
    done.length = 0;
    await checkLegacyWindowsClient(machine);
    expect(done).toEqual([]);
  }
  expect(uninstallerOf('"C:\\Program Files\\u.exe" /x', 'C:\\a')).toBe('C:\\Program Files\\u.exe');
  expect(uninstallerOf('C:\\u.exe /x', 'C:\\a')).toBe('C:\\u.exe');
  expect(uninstallerOf('', 'C:\\a')).toBe('C:\\a\\harbelUninst.exe');
});
