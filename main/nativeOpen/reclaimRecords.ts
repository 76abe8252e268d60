import type { FileVersion } from './fileVersion';

/** What a failed download left in its work folder. */
export interface ReclaimRecord {
  name: string;
  version: FileVersion;
}

/** Only for a file that is there. */
export function writeReclaimRecord(_editRoot: string, _uuid: string, _name: string): void {
  throw new Error('Not built yet');
}
