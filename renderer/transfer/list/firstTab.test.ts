import { expect, test } from 'vitest';
import type { TransferTaskSnapshot, TransferTaskStatus } from '../../../common/transferTask';
import { firstTab } from './firstTab';
import { TaskRow } from './model/TaskRow';

/** The later in the list, the newer. */
const row = (text: string, createdAt: number) => {
  const [dir, status] = text.split(' ') as ['up' | 'down', TransferTaskStatus];
  return new TaskRow(
    { id: text, name: text, status, createdAt, totalBytes: 1, loadedBytes: 0 } as TransferTaskSnapshot,
    dir,
  );
};

test.each([
  [[], 'completed'],
  [['up completed', 'down completed'], 'completed'],
  [['up running', 'down failed'], 'upload'],
  [['up running', 'down paused', 'up completed'], 'download'],
  [['down canceled', 'up failed', 'down completed'], 'upload'],
])('with %j the page opens on %s', (rows, tab) => expect(firstTab(rows.map(row))).toBe(tab));
