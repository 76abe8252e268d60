import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import type { TransferTaskSnapshot } from '../../common/transferTask';

/** What starts a transfer, also a second time. */
export type Order =
  | {
      direction: 'download';
      fileId: string;
      parentKey: string;
      name: string;
      /** It is a folder of the drive, which comes as one zip. */
      isDir: boolean;
      /** The local one. */
      folder: string;
    }
  | { direction: 'upload'; file: string; dirKey: string };

export interface KeptTask {
  order: Order;
  /** The last that was heard of it. */
  snapshot?: TransferTaskSnapshot;
}

const folder = fileURLToPath(new URL('../../.cache/transfer/', import.meta.url));
const fileOf = (id: string) => path.join(folder, `${id}.json`);

/** The transfers that were begun from here, for a later call of the program. */
export const keptTasks = {
  ids: (): string[] => (existsSync(folder) ? readdirSync(folder).map(name => path.parse(name).name) : []),

  read(id: string): KeptTask {
    if (!existsSync(fileOf(id))) throw new Error(`There is no transfer ${id}.`);
    return JSON.parse(readFileSync(fileOf(id), 'utf8'));
  },

  write(id: string, task: KeptTask): void {
    mkdirSync(folder, { recursive: true });
    const draft = path.join(folder, `.${id}.${process.pid}`);
    writeFileSync(draft, JSON.stringify(task));
    renameSync(draft, fileOf(id));
  },
};
