import { lstatSync } from 'node:fs';
import path from 'node:path';
import { createMainLogger } from '../log/logger';
import type { AccountEdits } from './EditStorage';
import type { EditSession } from './records/EditSessionStore';
import { fileVersionOf, sameFileVersion } from './records/fileVersion';

const log = createMainLogger('native-open:edit-session');

export interface RecoveryHooks {
  before(): void;
  after(): Promise<void>;
}

/**
 * Freezes saved edits that were never handed over, so that they wait for upload. Runs of one account follow each
 * other. Answers how many there were.
 */
export function recoverUnsentEdits(
  edits: AccountEdits,
  isActive: (fileId: string) => boolean,
  hooks?: RecoveryHooks,
): Promise<number> {
  return edits.recoveries.take(async () => {
    const isPrepared = hooks && prepare(hooks);
    const recovered = await backUpUnsentEdits(edits, isActive);
    if (isPrepared)
      await hooks.after().catch(error => log.warn('[edit-session] cannot reclaim edit copies', error));
    return recovered;
  });
}

function prepare(hooks: RecoveryHooks): boolean {
  try {
    hooks.before();
    return true;
  } catch (error) {
    log.warn('[edit-session] cannot inspect records for reclamation', error);
    return false;
  }
}

async function backUpUnsentEdits(edits: AccountEdits, isActive: (fileId: string) => boolean) {
  let recovered = 0;
  for (const session of lastEditedCopies(edits, isActive)) {
    try {
      if (!isActive(session.fileId) && (await backUp(edits, session))) recovered++;
    } catch (error) {
      log.warn('[edit-session] cannot back up unsent edit:', error);
    }
  }
  if (recovered) log.info(`[edit-session] recovered ${recovered} unsent edit(s)`);
  return recovered;
}

/** Of several copies of a cloud file only the one changed last goes there. The others stay for the person to find. */
function lastEditedCopies({ sessions, backups }: AccountEdits, isActive: (fileId: string) => boolean) {
  const last = new Map<string, { session: EditSession; changedAt: number }>();
  for (const session of sessions.list()) {
    if (session.source !== 'drive' || isActive(session.fileId)) continue;
    const changedAt = lstatSync(session.localPath, { throwIfNoEntry: false })?.mtimeMs;
    if (changedAt === undefined) continue;
    const known = last.get(session.fileId);
    const loser = !known || changedAt > known.changedAt ? known?.session : session;
    if (loser) backups.retireTarget(loser, loser.uuid);
    if (loser !== session) last.set(session.fileId, { session, changedAt });
  }
  return [...last.values()].map(({ session }) => session);
}

async function backUp({ sessions, backups }: AccountEdits, session: EditSession): Promise<boolean> {
  const { uuid, localPath } = session;
  const version = fileVersionOf(lstatSync(localPath));
  if (sameFileVersion(version, session.version)) return false;
  const isUnsent = await sessions.hasUnsentEdit(path.dirname(localPath), localPath);
  if (isUnsent) await backups.freeze(uuid, session);
  else sessions.save(uuid, session, version);
  return isUnsent;
}
