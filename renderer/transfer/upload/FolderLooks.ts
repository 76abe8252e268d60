import type { DiskItem } from '../../../common/diskItem';

export interface DirChanges {
  items: Pick<DiskItem, 'key' | 'name' | 'modifyTime'>[];
  version: string;
  /** They are all that the folder holds. */
  isWhole: boolean;
}

interface Look {
  /** Since the service was last asked, by file name. */
  times: Map<string, number>;
  /** By key, without what may have left the folder. */
  names: Map<string, string>;
  version?: string;
  last: Promise<void>;
  /** Waits for the last one, which may have seen the folder too early for whoever asks now. */
  next?: Promise<void>;
}

/**
 * When the files in folders of the drive were last saved. Thousands of uploads may lead to one folder, so those that wait
 * ask together, and only for what has changed.
 */
export class FolderLooks {
  private readonly looks = new Map<string, Look>();

  constructor(private readonly queryChanges: (dirKey: string, since?: string) => Promise<DirChanges>) {}

  /** Nothing for a file that isn't there, and where nobody can tell. With a key, no other file of the name counts. */
  async savedAt(dirKey: string, name: string, key?: string): Promise<number | undefined> {
    const nothing = { times: new Map(), names: new Map(), last: Promise.resolve() };
    const look: Look = this.looks.get(dirKey) ?? nothing;
    this.looks.set(dirKey, look);
    look.next ??= look.last.then(() => {
      look.next = undefined;
      return this.update(dirKey, look);
    });
    look.last = look.next;
    await look.next;
    return key === undefined || look.names.get(key) === name ? look.times.get(name) : undefined;
  }

  private async update(dirKey: string, look: Look): Promise<void> {
    try {
      const { items, version, isWhole } = await this.queryChanges(dirKey, look.version);
      look.version = version;
      if (isWhole) look.names.clear();
      for (const { key, name, modifyTime } of items) {
        look.names.set(key, name);
        look.times.set(name, modifyTime);
      }
    } catch {
      // A folder that others keep changing can't always be listed.
      look.version = undefined;
      look.names.clear();
    }
  }
}
