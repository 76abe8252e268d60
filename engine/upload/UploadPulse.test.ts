import { expect, test, vi } from 'vitest';
import { beatMs, UploadPulse } from './UploadPulse';
import type { UploadTask } from './UploadTask';

const everySecond = 1000 / beatMs;

test.for([
  { while: 'nothing happens', happens: {}, ends: true },
  { while: 'bytes move', happens: { moved: 1 }, ends: false },
  { while: 'the server works on what it has got', happens: { signs: 1 }, ends: false },
  { while: 'others have all turns', happens: { isWaiting: true }, ends: false },
])('an upload comes to an end ($ends) while $while for two minutes', ({ happens, ends }) => {
  const { moved, signs, isWaiting } = { moved: 0, signs: 0, isWaiting: false, ...happens };
  const task = { uploadedSize: 0, moved: 0, signs: 0, isWaiting, finish: vi.fn() };
  const pulse = new UploadPulse(task as unknown as UploadTask, () => {});
  for (let beat = 0; beat < 120 * everySecond; beat++) {
    if (beat % everySecond === 0) {
      task.moved += moved;
      task.signs += signs;
    }
    pulse.beat();
  }
  expect(task.finish.mock.calls.length > 0).toBe(ends);
  expect(pulse.isActive).toBe(!ends);
});
