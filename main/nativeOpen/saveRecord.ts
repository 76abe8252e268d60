import path from 'node:path';
import type { EditSessionStore } from './records/EditSessionStore';
import { editTargetOf } from './records/editTargets';
import type { FileVersion } from './records/fileVersion';
import type { WorkCopy } from './WorkCopy';

/** Throws when it can't be written. A baseline that the record has stays; a version that isn't given, too. */
export function saveRecord(
  sessions: EditSessionStore,
  copy: WorkCopy,
  version?: FileVersion,
  baselineSha1?: string,
): void {
  const localName = path.basename(copy.localPath);
  sessions.save(copy.uuid, { ...editTargetOf(copy), localName, source: 'drive', baselineSha1 }, version);
}
