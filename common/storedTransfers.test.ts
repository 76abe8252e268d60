import { expect, test } from 'vitest';
import { expectTransferRecord, isTransferArchiveKey, readTransferFamilies } from './storedTransfers';

test('only numbered chunks of its own belong to a list', () => {
  const keys = ['42:a7', '42:a007', '42:a', '42:a-1', '42:a1x', '421:a1'].map(key => `transfer_tasks_${key}`);
  expect(keys.filter(key => isTransferArchiveKey('transfer_tasks_42', key))).toEqual(keys.slice(0, 2));
});

test('a list of the first format may lack a family, a later one may not', () => {
  const record = { uploads: [1], downloads: [] };
  expect(readTransferFamilies(record, true)).toEqual({ ...record, offline: [] });
  expect(() => readTransferFamilies(record, false)).toThrow('Invalid transfer array');
  expect(() => expectTransferRecord([])).toThrow('Invalid transfer record');
});
