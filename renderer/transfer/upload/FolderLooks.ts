import type { DiskItem } from '../../../common/diskItem';

export type ListedItem = Pick<DiskItem, 'key' | 'name' | 'isDir' | 'modifyTime'>;

/** In milliseconds. */
const knownFor = 60_000;

/**
 * When the files in folders of the drive were last saved, as it was up to a minute ago. Thousands of uploads may lead to
 * one folder, so it is listed for all of them together.
 */
export class FolderLooks {
  private readonly looks = new Map<string, { at: number; times: Promise<Map<string, number>> }>();

  constructor(private readonly list: (dirKey: string) => Promise<ListedItem[]>) {}

  /** Nothing for a file that isn't there, and where nobody can tell. */
  async savedAt(dirKey: string, name: string): Promise<number | undefined> {
    let look = this.looks.get(dirKey);
    if (!look || Date.now() - look.at > knownFor) {
      // A folder that others keep changing can't always be listed.
      const items = this.list(dirKey).catch((): ListedItem[] => []);
      const times = items.then(found => new Map(found.map(({ name, modifyTime }) => [name, modifyTime])));
      look = { at: Date.now(), times };
      this.looks.set(dirKey, look);
    }
    return (await look.times).get(name);
  }
}
