import { hash } from 'node:crypto';
import { TransferErrorCode } from '../../../common/transferErrorCode';
import type { AppStorageDatabase } from '../../storage/AppStorageDatabase';
import type { StorageChanges } from '../../storage/StorageBackend';
import { pathComparisonKey } from './pathComparisonKey';
import { readTargetRecord } from './readTargetRecord';
import type { DownloadTargetJournal, DownloadTargetRecord } from './targetRecords';

/** Its message is for the log; people read a general one. */
class DownloadTargetJournalError extends Error {
  override name = 'DownloadTargetJournalError';
  readonly errorCode = TransferErrorCode.TARGET_UNAVAILABLE;
}

/** Pages can't reach entries that begin so. */
const beginningOf = (kind: 'task' | 'path') => `native-download-target:${kind}:`;

const downloadTargetJournalKey = (kind: 'task' | 'path', values: string[]) =>
  beginningOf(kind) + hash('sha256', JSON.stringify(values));

const pathKeyOf = (path: string) => downloadTargetJournalKey('path', [pathComparisonKey(path)]);

/** Whose targets, and where they are noted down. */
export interface JournalOwner {
  uid: string | undefined;
  storage: AppStorageDatabase | null;
}

/** None when nothing would outlive this run: the download goes without. */
export function openDownloadTargetJournal(
  { uid, storage }: JournalOwner,
  taskId: string,
  sourceFileId?: string,
): DownloadTargetJournal | undefined {
  if (!uid || !storage || storage.inMemory) return undefined;
  const taskKey = downloadTargetJournalKey('task', [uid, taskId]);
  const saved = storage.get(taskKey);
  const record = saved === undefined ? undefined : readTargetRecord(saved);
  if (saved !== undefined && !record) throw new DownloadTargetJournalError('Invalid saved download target');
  if (record?.sourceFileId && sourceFileId && record.sourceFileId !== sourceFileId) {
    throw new DownloadTargetJournalError('Download task source changed');
  }
  const openedPathKey = record && pathKeyOf(record.targetPath);
  const changesFor = (target: DownloadTargetRecord): StorageChanges => {
    const pathKey = pathKeyOf(target.targetPath);
    const hasMoved = openedPathKey && openedPathKey !== pathKey && storage.get(openedPathKey) === taskKey;
    return [
      [taskKey, JSON.stringify({ ...target, sourceFileId })],
      [pathKey, taskKey],
      ...(hasMoved ? [[openedPathKey, null] satisfies StorageChanges[number]] : []),
    ];
  };
  return {
    record,
    isOwnedByAnother(path) {
      const pathKey = pathKeyOf(path);
      const owner = storage.get(pathKey);
      // A claim of ours that is gone was lost to somebody.
      return owner === undefined ? pathKey === openedPathKey : owner !== taskKey;
    },
    save: target => storage.writeBatch(changesFor(target)),
    saveInTurn: target => storage.writeInTurn(changesFor(target)),
  };
}

/** Those of all accounts. */
export const allDownloadTargets = (storage: AppStorageDatabase): DownloadTargetRecord[] =>
  storage.valuesOf(beginningOf('task')).flatMap(saved => readTargetRecord(saved) ?? []);

/**
 * Of tasks that nobody can go on with. A path that another task has taken meanwhile stays that one's. `discard` gets
 * the others, also when the disk is too full to note anything.
 */
export function forgetDownloadTargets(
  { uid, storage }: JournalOwner,
  taskIds: readonly string[],
  discard: (taskId: string, target: DownloadTargetRecord) => void,
): void {
  if (!uid || !storage || storage.inMemory) return;
  const changes = taskIds.flatMap((taskId): StorageChanges => {
    const taskKey = downloadTargetJournalKey('task', [uid, taskId]);
    const saved = storage.get(taskKey);
    if (saved === undefined) return [];
    const record = readTargetRecord(saved);
    const pathKey = record && pathKeyOf(record.targetPath);
    if (!pathKey || storage.get(pathKey) !== taskKey) return [[taskKey, null]];
    discard(taskId, record);
    return [
      [taskKey, null],
      [pathKey, null],
    ];
  });
  if (changes.length) storage.writeBatch(changes);
}
