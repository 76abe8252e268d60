import { lstatSync, readdirSync } from 'node:fs';
import path from 'node:path';
import type { RetainedEditCopy } from '../../../common/nativeOpen';
import type { EditSessionStore } from '../records/EditSessionStore';
import { isRealFolder, resolveEditFile } from '../records/editPaths';

/** What editors put beside a document for themselves: locks, drafts and backups. */
const isEditorsOwn = (name: string) => /^[.~#]|[~#]$|\.(tmp|bak|lock)$/i.test(name);

/** What people have saved beside a work copy, under another name. It belongs to no cloud file. */
export class FilesBeside {
  constructor(private readonly sessions: EditSessionStore) {}

  list(): RetainedEditCopy[] {
    const { rootDir } = this.sessions;
    return this.sessions.listRecords().flatMap(({ uuid, localName }) => {
      const folder = path.join(rootDir, uuid);
      const names = isRealFolder(folder) ? readdirSync(folder) : [];
      return names.flatMap(fileName => {
        const file = fileName === localName ? undefined : this.resolve(uuid, fileName);
        return file
          ? [{ id: `beside:${uuid}:${fileName}`, fileName, retainedAt: lstatSync(file).mtimeMs }]
          : [];
      });
    });
  }

  resolve(uuid: string, name: string): string | undefined {
    const record = this.sessions.read(uuid);
    if (!record || record.localName === name || isEditorsOwn(name)) return undefined;
    return resolveEditFile(this.sessions.rootDir, uuid, name);
  }
}
