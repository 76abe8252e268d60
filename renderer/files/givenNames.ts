import type { DiskItem } from '../../common/diskItem';

/** A folder that the user makes here. */
export interface NewFolder {
  /** Stands in the list until the service has made the folder; without a name while that is typed. */
  standIn: DiskItem;
  /** The real one's, once it is there. */
  key?: string;
}

const standInMark = '__creating_';

export const newStandIn = (parentKey: string): DiskItem => {
  const now = Date.now();
  return { key: standInMark + now, parentKey, name: '', isDir: true, size: 0, modifyTime: now };
};

/** Only names can be given to a folder that isn't made yet. */
export const isStandIn = ({ key }: DiskItem): boolean => key.startsWith(standInMark);

/**
 * The items of a folder as the user has named them, while the service is still busy with that. A new folder keeps the
 * row of its stand-in, and with it the selection, the focus and what is being typed there.
 */
export function withGivenNames(
  listed: readonly DiskItem[],
  newFolders: readonly NewFolder[],
  newNames: ReadonlyMap<string, string>,
): { items: readonly DiskItem[]; idOf: (item: DiskItem) => string } {
  const rowIds = new Map<string, string>();
  const standIns: DiskItem[] = [];
  for (const { standIn, key } of newFolders) {
    // The list may have it before the answer is here.
    const real = listed.find(item => (key ? item.key === key : item.isDir && item.name === standIn.name));
    if (real) rowIds.set(real.key, standIn.key);
    else if (!key) standIns.push(standIn);
  }
  const idOf = ({ key }: DiskItem) => rowIds.get(key) ?? key;
  const items = standIns.length ? [...standIns, ...listed] : listed;
  if (newNames.size === 0) return { items, idOf };
  const renamed = (item: DiskItem) => {
    const name = newNames.get(idOf(item));
    return name === undefined ? item : { ...item, name };
  };
  return { items: items.map(renamed), idOf };
}
