import { expect, test } from 'vitest';
import type { TransferTaskSnapshot, TransferTaskStatus } from '../../../common/transferTask';
import { BatchWatch } from './BatchWatch';
import { buildTransferViewModel } from './model/buildTransferViewModel';
import { measureSpeeds } from './model/measureSpeeds';
import type { TransferViewModel } from './model/records';

const soon = Date.now() + 60_000;

/** Such as "a running, b completed"; "old" was completed yesterday, and "in" lies in the folder "dir". */
function modelOf(text: string): TransferViewModel {
  const tasks = text
    .split(', ')
    .filter(Boolean)
    .map((task): TransferTaskSnapshot => {
      const [id, status] = task.split(' ') as [string, TransferTaskStatus];
      return {
        id,
        name: id,
        kind: 'normal',
        direction: 'download',
        status,
        totalBytes: 1,
        loadedBytes: 0,
        errorMessage: null,
        createdAt: 1,
        completedAt: status === 'completed' ? (id === 'old' ? 1 : soon + Number(id === 'dir')) : undefined,
        isDir: id === 'dir',
        parentId: id === 'in' ? 'dir' : undefined,
      };
    });
  const sample = measureSpeeds([tasks], new Map());
  const model = buildTransferViewModel([], tasks, [], sample, true, new Set());
  return Object.assign(model, { pendingUploadCount: 0 });
}

test.each([
  { what: 'its last task is completed', steps: ['a running', 'a done', 'a completed'], ends: 'a' },
  { what: 'nobody saw it move', steps: ['old completed', 'old completed, a completed'], ends: 'a' },
  {
    what: 'the folder is completed after its file',
    steps: ['dir running, in running', 'dir running, in completed', 'dir completed, in completed'],
    ends: 'dir',
  },
  { what: 'the list is cut at once', steps: ['old completed, a running', 'a completed'], ends: 'a' },
  { what: 'never: one still waits', steps: ['a running, b paused', 'a completed, b paused'] },
  { what: 'never: one has failed', steps: ['a running, b failed', 'a completed, b failed'] },
  {
    what: 'never: the last was canceled',
    steps: ['a running, b running', 'a completed, b running', 'a completed'],
  },
  { what: 'never: the list of an earlier run came late', steps: ['', 'old completed'] },
])('a batch ends well when $what', ({ steps, ends }) => {
  const watch = new BatchWatch();
  const seen = steps.map(step => watch.look(modelOf(step), step.includes('failed'))?.id);
  expect(seen).toEqual(steps.map((_, at) => (at === steps.length - 1 ? ends : undefined)));
});
