import { type Fields, isRecord } from './isRecord';

/** The transfer lists that pages keep in the host's key/value store, one account an entry. */

export const transferTasksKey = (uid: string): string => `transfer_tasks_${uid}`;

export const isTransferListKey = (key: string): boolean => key.startsWith(transferTasksKey(''));

/** Old tasks lie beside the list, in numbered chunks. */
export const transferArchiveKey = (tasksKey: string, number: number): string => `${tasksKey}:a${number}`;

export const isTransferArchiveKey = (tasksKey: string, key: string): boolean =>
  key.startsWith(tasksKey) && /^:a\d+$/.test(key.slice(tasksKey.length));

export function expectTransferRecord(value: unknown): Fields {
  if (isRecord(value)) return value;
  throw new Error('Invalid transfer record');
}

export function expectTransferList(value: unknown): unknown[] {
  if (Array.isArray(value)) return value;
  throw new Error('Invalid transfer array');
}

/** A path or an identifier that may be absent. */
export function expectTransferReference(value: unknown): string | undefined {
  if (value === undefined || value === null) return undefined;
  if (typeof value === 'string') return value;
  throw new Error('Invalid transfer reference');
}

/** Lists of the first format may lack a family. */
export function readTransferFamilies(record: Fields, isLenient: boolean) {
  const family = (name: string) =>
    isLenient && record[name] === undefined ? [] : expectTransferList(record[name]);
  return { uploads: family('uploads'), downloads: family('downloads'), offline: family('offline') };
}
