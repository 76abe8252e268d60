import type { DiskItem } from '../../../common/diskItem';

export interface ListingChanges {
  upserts: DiskItem[];
  deletes: string[];
}

/** Puts the pages of a listing together. An item that comes again keeps its place and takes its new form. */
export class ListingCollector {
  readonly items: DiskItem[] = [];
  private readonly places = new Map<string, number>();

  /** Answers how many of them are new. */
  add(page: readonly DiskItem[]): number {
    const before = this.items.length;
    for (const item of page) {
      const place = this.places.get(item.key) ?? this.items.length;
      this.places.set(item.key, place);
      this.items[place] = item;
    }
    return this.items.length - before;
  }

  /** What turns an older list into this one, whatever their orders. */
  changesFrom(older: readonly DiskItem[]): ListingChanges {
    const isKnown = new Uint8Array(this.items.length);
    const deletes: string[] = [];
    for (const item of older) {
      const place = this.places.get(item.key);
      if (place === undefined) deletes.push(item.key);
      else if (isSame(item, this.items[place]!)) isKnown[place] = 1;
    }
    return { upserts: this.items.filter((_, place) => !isKnown[place]), deletes };
  }
}

/** In all that the host keeps of an item. */
const isSame = (a: DiskItem, b: DiskItem) =>
  a.name === b.name &&
  a.modifyTime === b.modifyTime &&
  a.size === b.size &&
  a.thumbUrl === b.thumbUrl &&
  a.fileType === b.fileType &&
  a.inboxKey === b.inboxKey &&
  a.parentKey === b.parentKey &&
  a.isDir === b.isDir;
