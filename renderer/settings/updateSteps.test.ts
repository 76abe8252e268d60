import { expect, test } from 'vitest';
import type { UpdateCheck, UpdateEvent } from '../../common/updateRecords';
import { displayVersion } from './displayVersion';
import { afterCheck, afterEvent, type UpdateStep } from './updateSteps';

test.each<[UpdateCheck, Partial<UpdateStep>]>([
  [{ hasUpdate: false }, { state: 'latest' }],
  [{ hasUpdate: false, failed: true }, { state: 'error' }],
  [{ hasUpdate: false, isForAdministrator: true }, { state: 'forAdministrator' }],
  [{ hasUpdate: true }, { state: 'available', version: '', notes: [] }],
  [
    { hasUpdate: true, latestVersion: '6.2.0', releaseNotes: 'Faster\n\n  Smaller \r\n' },
    { state: 'available', version: '6.2.0', notes: ['Faster', 'Smaller'] },
  ],
])('the answer %o to a check leads to %o', (answer, step) => {
  expect(afterCheck(answer)).toMatchObject(step);
});

const info = { version: '6.3.0', releaseDate: '' };
const progress = { percent: 42.7, bytesTransferred: 0, totalBytes: 0, bytesPerSecond: 0 };

test.each<[UpdateEvent, Partial<UpdateStep>]>([
  [
    { type: 'progress', progress },
    { state: 'downloading', percent: 42.7 },
  ],
  [
    { type: 'verifying', info },
    { state: 'downloading', percent: 10 },
  ],
  [
    { type: 'ready-to-install', info, verify: 'passed' },
    { state: 'ready', version: '6.3.0', percent: undefined },
  ],
  [{ type: 'ready-to-install', verify: 'passed' } as UpdateEvent, { state: 'ready', version: '6.2.0' }],
  [
    { type: 'verify-failed', info, error: 'x' },
    { state: 'error', percent: undefined },
  ],
  [{ type: 'error', error: 'x' }, { state: 'error' }],
])('after the event %o, a download of 6.2.0 is %o', (event, step) => {
  const before: UpdateStep = { state: 'downloading', version: '6.2.0', notes: [], percent: 10 };
  expect(afterEvent(before, event)).toMatchObject(step);
});

test.each([
  ['0123456789ABCDEF0123456789abcdef01234567', '6.1.0 (0123456)'],
  ['0123456', '6.1.0'],
  ['', '6.1.0'],
])('with the commit "%s" the version reads "%s"', (commit, shown) => {
  expect(displayVersion('6.1.0', commit)).toBe(shown);
});
