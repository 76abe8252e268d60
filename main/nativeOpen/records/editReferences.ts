import { createHash } from 'node:crypto';
import path from 'node:path';
import {
  expectTransferList,
  expectTransferRecord,
  expectTransferReference,
  readTransferFamilies,
} from '../../../common/storedTransfers';
import { isCopyId } from './editNames';
import { editPathKey } from './editPaths';

interface CompletedEditUpload {
  fileId: string;
  copyId?: string;
  completedAt: number;
}

/** Which edited copies the transfer lists of an account still need. */
export interface EditReferences {
  /** Ids of work folders and of snapshots. */
  work: Set<string>;
  snapshots: Set<string>;
  /** Uploads that have sent a snapshot, by the `editPathKey` of its file. */
  completedPaths: Map<string, CompletedEditUpload>;
}

export const newEditReferences = (): EditReferences => ({
  work: new Set(),
  snapshots: new Set(),
  completedPaths: new Map(),
});

/** Names the folders of an account's copies. */
export const accountFolderHash = (uid: string): string => createHash('sha256').update(uid).digest('hex');

/** Adds what one record of the lists names, and answers its lists. Throws when it can't be trusted. */
export function addReferences(
  references: EditReferences,
  account: string,
  record: Record<string, unknown>,
  isLenient: boolean,
) {
  const lists = readTransferFamilies(record, isLenient);
  for (const row of lists.uploads) addUploadRow(references, account, row);
  for (const context of Object.values(expectTransferRecord(record.uploadContexts ?? {})))
    addUploadContext(references, account, expectTransferRecord(context));
  return lists;
}

function addUploadRow(references: EditReferences, account: string, row: unknown): void {
  const { id, status, completedAt, ...fields } = Object(row);
  if (typeof id !== 'string' || typeof status !== 'string') throw new Error('Invalid upload row');
  const file = expectTransferReference(fields.localFilePath);
  const fileId = expectTransferReference(fields.nativeEditFileId);
  const copyId = expectTransferReference(fields.nativeEditLocalCopyId)?.toLowerCase();
  if (status === 'canceled') return;
  if (status === 'completed' && file && fileId && Number.isFinite(completedAt)) {
    const place = placeOf(account, file);
    const isSnapshot = place?.kind === 'editbackup' && place.isFile && (!copyId || copyId === place.uuid);
    if (isSnapshot) references.completedPaths.set(editPathKey(file), { fileId, copyId, completedAt });
    return;
  }
  addPath(references, account, file);
  addSnapshotReference(references, copyId);
}

function addUploadContext(
  references: EditReferences,
  account: string,
  context: Record<string, unknown>,
): void {
  const input = expectTransferRecord(context.input);
  for (const file of [
    context.filePath,
    context.nativeEditRetryBackup,
    ...expectTransferList(input.filePaths),
  ])
    addPath(references, account, expectTransferReference(file));
  addSnapshotReference(references, input.nativeEditLocalCopyId);
  addSnapshotReference(references, context.nativeEditRetryCopyId);
}

function addSnapshotReference({ snapshots }: EditReferences, value: unknown): void {
  const copyId = expectTransferReference(value)?.toLowerCase();
  if (!copyId) return;
  if (!isCopyId(copyId)) throw new Error('Invalid edit snapshot ID');
  snapshots.add(copyId);
}

function addPath({ work, snapshots }: EditReferences, account: string, file: string | undefined): void {
  const place = file && placeOf(account, file);
  if (!place) return;
  if (place.kind === 'editbackup') snapshots.add(place.uuid);
  if (place.kind === 'edit') work.add(place.uuid);
}

/** Where among the account's copies a path leads. */
function placeOf(account: string, file: string) {
  if (!path.isAbsolute(file)) return undefined;
  const parts = path.resolve(file).toLowerCase().split(path.sep);
  const at = parts.lastIndexOf(account);
  const [kind, , uuid, ...rest] = parts.slice(Math.max(at - 1, 0));
  return at > 0 && isCopyId(uuid) ? { kind, uuid, isFile: rest.length === 1 } : undefined;
}
