import path from 'node:path';
import type { EditSessionStore } from './records/EditSessionStore';
import { editTargetOf } from './records/editTargets';
import type { FileVersion } from './records/fileVersion';
import type { EditSessionRecord } from './records/sessionRecord';
import type { WorkCopy } from './WorkCopy';

/** Writes down to which cloud file a work copy belongs, or throws. A `content` that was noted before stays. */
export function saveRecord(
  sessions: EditSessionStore,
  copy: WorkCopy,
  version?: FileVersion,
  content?: Pick<EditSessionRecord, 'baselineSha1' | 'cloudVersion'>,
): void {
  const localName = path.basename(copy.localPath);
  sessions.save(copy.uuid, { ...editTargetOf(copy), localName, source: 'drive', ...content }, version);
}
