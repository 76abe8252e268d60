import { readFileSync, rmSync, statSync } from 'node:fs';
import path from 'node:path';
import { writeFileWhole } from '../../storage/writeFileWhole';
import { isCopyId, isPlainFileName } from './editNames';
import { isRealFile, isRealFolder, resolveEditFile } from './editPaths';
import { type FileVersion, fileVersionOf, isFileVersion } from './fileVersion';

/** What a failed download left in its work folder. */
interface ReclaimRecord {
  name: string;
  version: FileVersion;
}

const recordPath = (editRoot: string, uuid: string) => path.join(editRoot, '.reclaim', `${uuid}.json`);

/** Lets the reclamation remove the folder later, as long as the file is the same. Only for a file that is there. */
export function writeReclaimRecord(editRoot: string, uuid: string, name: string): void {
  const file = resolveEditFile(editRoot, uuid, name);
  if (!file) return;
  const record: ReclaimRecord = { name, version: fileVersionOf(statSync(file)) };
  writeFileWhole(recordPath(editRoot, uuid), JSON.stringify(record));
}

export function readReclaimRecord(editRoot: string, uuid: string): ReclaimRecord | undefined {
  const file = recordPath(editRoot, uuid);
  if (!isCopyId(uuid) || !isRealFolder(path.dirname(file)) || !isRealFile(file)) return undefined;
  try {
    const { name, version } = Object(JSON.parse(readFileSync(file, 'utf8')));
    return isPlainFileName(name) && isFileVersion(version) ? { name, version } : undefined;
  } catch {
    return undefined;
  }
}

export function removeReclaimRecord(editRoot: string, uuid: string): void {
  const file = recordPath(editRoot, uuid);
  if (isRealFolder(path.dirname(file)) && isRealFile(file)) rmSync(file);
}
