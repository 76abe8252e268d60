import path from 'node:path';
import { isCopyId, isSha256 } from './editNames';
import { editPathKey } from './editPaths';

/** Work folders and snapshots that must stay while this host runs. */
export class EditFolderMarks {
  private readonly inUse = new Map<string, number>();
  private readonly handedOver = new Set<string>();

  /** Until the answer is called. */
  markEditFolderInUse(folder: string): () => void {
    const key = editPathKey(folder);
    this.inUse.set(key, (this.inUse.get(key) ?? 0) + 1);
    let isHeld = true;
    return () => {
      if (!isHeld) return;
      isHeld = false;
      const left = this.inUse.get(key)! - 1;
      if (left) this.inUse.set(key, left);
      else this.inUse.delete(key);
    };
  }

  /** A page or the engine has the path of this file now. Any other file is ignored. */
  rememberEditPath(file: string): void {
    if (!path.isAbsolute(file)) return;
    const folder = path.dirname(path.resolve(file));
    const place = placeOf(folder);
    const [kind = '', account, uuid] = place.split(path.sep);
    if (!['edit', 'editbackup'].includes(kind) || !isSha256(account) || !isCopyId(uuid)) return;
    this.handedOver.add(editPathKey(folder)).add(place);
  }

  isProtectedEditFolder(root: string, name: string): boolean {
    const folder = path.resolve(root, name);
    const key = editPathKey(folder);
    return this.inUse.has(key) || this.handedOver.has(key) || this.handedOver.has(placeOf(folder));
  }
}

/** However the way to the user's data is written, these last three parts are the same. */
const placeOf = (folder: string): string => folder.toLowerCase().split(path.sep).slice(-3).join(path.sep);
