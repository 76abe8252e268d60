import { baseNameOfPath } from '../baseNameOfPath';
import type { ConflictCheckResult, UploadConflict, UploadIntent } from '../model/records';
import type { ConflictResolution } from './askAboutConflicts';

interface CheckedUpload extends Pick<UploadIntent, 'pdirKey' | 'ppdirKey' | 'targetPath' | 'safeToken'> {
  filePaths: string[];
  areFolders(paths: string[]): Promise<boolean[]>;
  serviceNow(): number;
  checkConflicts(dirKey: string, names: string[]): Promise<ConflictCheckResult | undefined>;
  resolveConflicts(conflicts: UploadConflict[]): Promise<ConflictResolution>;
  /** All begin at once, so that a kill finds everything that was chosen. */
  addUploads(intents: UploadIntent[]): Promise<unknown>;
}

/** Uploads, once a person has said what becomes of names that are taken. False when nothing shall be uploaded. */
export async function uploadWithConflictCheck(request: CheckedUpload): Promise<boolean> {
  const { filePaths, areFolders, serviceNow, checkConflicts, resolveConflicts, addUploads, ...target } =
    request;
  if (!filePaths.length) return false;
  const names = [...new Set(filePaths.map(baseNameOfPath))];
  // When the folder can't be listed, an upload whose name is taken gets another one from the service.
  const found = await checkConflicts(target.pdirKey, names).catch(() => undefined);
  // By now the service has told its time, whatever has become of this machine's clock.
  const seenAt = serviceNow();
  const conflicts = found ? await conflictsOf(found, filePaths, areFolders) : [];
  if (!conflicts.length) {
    await addUploads([{ ...target, filePaths, fileExistOption: 2 }]);
    return true;
  }

  const { canceled, fileActions } = await resolveConflicts(conflicts);
  if (canceled) return false;
  const { replacing, beside } = sortPaths(filePaths, conflicts, fileActions);
  const seen = Object.fromEntries(
    conflicts.flatMap(({ fileName, seen }) => (seen ? [[fileName, seen]] : [])),
  );
  const intents: UploadIntent[] = [];
  if (replacing.length) intents.push({ ...target, filePaths: replacing, fileExistOption: 1, seen, seenAt });
  if (beside.length) intents.push({ ...target, filePaths: beside, fileExistOption: 2 });
  await addUploads(intents);
  return true;
}

/** A file that meets a folder isn't one: the service puts it beside that, with a number. */
async function conflictsOf(
  { conflicts }: ConflictCheckResult,
  filePaths: readonly string[],
  areFolders: CheckedUpload['areFolders'],
): Promise<UploadConflict[]> {
  const firstOf = new Map(filePaths.toReversed().map(path => [baseNameOfPath(path), path]));
  const isFolder = await areFolders(conflicts.map(({ fileName }) => firstOf.get(fileName)!));
  return conflicts.flatMap((conflict, at) => {
    if (isFolder[at] === conflict.isDir) return conflict;
    return conflict.isDir ? [] : { ...conflict, isBlocked: true };
  });
}

/** Of several paths with the same name the first replaces what is there, and the others come beside it. */
function sortPaths(
  filePaths: readonly string[],
  conflicts: readonly UploadConflict[],
  fileActions: ConflictResolution['fileActions'],
) {
  const taken = new Set(conflicts.map(({ fileName }) => fileName));
  const replaced = new Set<string>();
  const replacing: string[] = [];
  const beside: string[] = [];
  for (const path of filePaths) {
    const name = baseNameOfPath(path);
    if (!taken.has(name)) {
      beside.push(path);
    } else if (fileActions.get(name) === 'replace') {
      (replaced.has(name) ? beside : replacing).push(path);
      replaced.add(name);
    }
  }
  return { replacing, beside };
}
