import type { DiskItem } from '../../../common/diskItem';

export interface DirChanges {
  items: Pick<DiskItem, 'name' | 'modifyTime'>[];
  version: string;
}

interface Look {
  /** Since the service was last asked, by file name. */
  times: Map<string, number>;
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

  /** Nothing for a file that isn't there, and where nobody can tell. */
  async savedAt(dirKey: string, name: string): Promise<number | undefined> {
    const nothing = { times: new Map(), last: Promise.resolve() };
    const look: Look = this.looks.get(dirKey) ?? nothing;
    this.looks.set(dirKey, look);
    look.next ??= look.last.then(() => {
      look.next = undefined;
      return this.update(dirKey, look);
    });
    look.last = look.next;
    await look.next;
    return look.times.get(name);
  }

  private async update(dirKey: string, look: Look): Promise<void> {
    try {
      const { items, version } = await this.queryChanges(dirKey, look.version);
      look.version = version;
      for (const { name, modifyTime } of items) look.times.set(name, modifyTime);
    } catch {
      // A folder that others keep changing can't always be listed.
      look.version = undefined;
    }
  }
}
