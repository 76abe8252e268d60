import { editPathKey } from './editPaths';
import type { FileVersion } from './fileVersion';

/** What this run of the host knows of work files. */
export class WorkFileMarks {
  private readonly downloaded = new Map<string, FileVersion>();
  private readonly exits = new Set<string>();

  rememberDownloadedVersion(file: string, version: FileVersion): void {
    this.downloaded.set(editPathKey(file), version);
  }

  /** Its editor was seen to close. */
  markEditorExit(file: string): void {
    this.exits.add(editPathKey(file));
  }

  clearEditorExit(file: string): void {
    this.exits.delete(editPathKey(file));
  }

  /** As it was downloaded, once no editor has it any more. */
  confirmedDownloadedVersion(file: string): FileVersion | undefined {
    const key = editPathKey(file);
    return this.exits.has(key) ? this.downloaded.get(key) : undefined;
  }

  forget(file: string): void {
    const key = editPathKey(file);
    this.downloaded.delete(key);
    this.exits.delete(key);
  }
}
