import { readdirSync, rmdirSync, unlinkSync } from 'node:fs';
import path from 'node:path';
import { isCheckpointName, partPrefix } from '../../../engine';
import { createMainLogger } from '../../log/logger';
import type { EditSessionStore } from '../records/EditSessionStore';
import { isCopyId } from '../records/editNames';
import { isGenuineEditFolder, isRealFolder } from '../records/editPaths';

const log = createMainLogger('native-open');

/** Removes what is left of documents that were on their way to an editor when the client was killed. */
export function removeDownloadParts(sessions: EditSessionStore): void {
  const { rootDir } = sessions;
  if (!isGenuineEditFolder(rootDir)) return;
  const known = new Set(sessions.recordIds());
  for (const uuid of readdirSync(rootDir)) {
    const folder = path.join(rootDir, uuid);
    if (!isCopyId(uuid) || known.has(uuid) || !isRealFolder(folder)) continue;
    try {
      const names = readdirSync(folder);
      const parts = names.filter(name => isCheckpointName(name) || name.startsWith(partPrefix));
      for (const name of parts) unlinkSync(path.join(folder, name));
      if (parts.length && parts.length === names.length) rmdirSync(folder);
    } catch (error) {
      log.warn('[native-open] cannot remove part of a download:', error);
    }
  }
}
