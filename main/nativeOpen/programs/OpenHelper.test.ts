import { expect, test } from 'vitest';
import type { CommandResult } from '../../runCommand';
import { OpenHelper } from './OpenHelper';
import { ProcessDetector } from './ProcessDetector';

const file = '/w/报告.DOCX';
const preferred = `open -a Microsoft Word ${file}`;

test.each<{
  platform: NodeJS.Platform;
  name?: string;
  hasWord?: boolean;
  accepts?: boolean;
  problem?: 'no-program' | 'no-file';
  does: string[];
  answers: string;
}>([
  { platform: 'linux', does: ['default'], answers: 'system' },
  { platform: 'win32', does: ['default'], answers: 'system' },
  { platform: 'linux', problem: 'no-program', does: ['default'], answers: '没有可以打开此文件的程序' },
  { platform: 'linux', problem: 'no-file', does: ['default'], answers: '文件不存在' },
  { platform: 'darwin', name: '/w/a.txt', does: ['default'], answers: 'system' },
  { platform: 'darwin', hasWord: true, does: [preferred], answers: 'Microsoft Word' },
  { platform: 'darwin', accepts: true, does: [preferred, 'asks', 'default'], answers: 'system' },
  { platform: 'darwin', does: [preferred, 'asks'], answers: 'OpenDeclined' },
])('on $platform, opening does $does and answers $answers', async row => {
  const done: string[] = [];
  const helper = new OpenHelper({
    platform: row.platform,
    language: () => 'zh-CN',
    async run(command, args) {
      done.push([command, ...args].join(' '));
      return { stdout: '', stderr: '', ...(!row.hasWord && { error: new Error('Ended with 1') }) };
    },
    desktop: {
      async openPath() {
        done.push('default');
        return row.problem;
      },
    },
    dialogs: {
      async message() {
        done.push('asks');
        return row.accepts ? 0 : 1;
      },
    },
  });
  const answer = await helper.doOpenWait(row.name ?? file).then(
    ({ appName }) => appName,
    (error: Error) => error.message || error.name,
  );
  expect({ done, answer }).toEqual({ done: row.does, answer: row.answers });
});

test.each<{
  platform: NodeJS.Platform;
  result: Partial<CommandResult>;
  asks: string;
  isRunning: boolean;
}>([
  { platform: 'darwin', result: {}, asks: 'pgrep -f Microsoft Word', isRunning: true },
  {
    platform: 'darwin',
    result: { error: new Error('Ended with 1') },
    asks: 'pgrep -f Microsoft Word',
    isRunning: false,
  },
  {
    platform: 'win32',
    result: { stdout: 'WINWORD.EXE  4711 Console' },
    asks: 'tasklist /FI IMAGENAME eq WINWORD.EXE /NH',
    isRunning: true,
  },
  {
    platform: 'win32',
    result: { stdout: 'INFO: No tasks are running which match the specified criteria.' },
    asks: 'tasklist /FI IMAGENAME eq WINWORD.EXE /NH',
    isRunning: false,
  },
  { platform: 'linux', result: {}, asks: '', isRunning: false },
])('$platform: "$asks" with $result means running $isRunning', async row => {
  let asked = '';
  const detector = new ProcessDetector(row.platform, async (command, args) => {
    asked = [command, ...args].join(' ');
    return { stdout: '', stderr: '', ...row.result };
  });
  const isRunning = await detector.isAppRunning('Microsoft Word');
  expect({ asked, isRunning }).toEqual({ asked: row.asks, isRunning: row.isRunning });
});
