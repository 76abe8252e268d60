import type { AlbumPhoto } from '../records';

export interface PhotoPage {
  items: AlbumPhoto[];
  finished: boolean;
  /** Names the place where the next page begins, if the service has names for places. */
  serverVersion: string;
}

/** The photos of a list as far as they are loaded, each once. */
export class LoadedPhotos {
  photos: AlbumPhoto[] = [];
  finished = false;
  serverVersion = '';
  /** Searching the list itself would take longer with every page. */
  private readonly keys = new Set<string>();
  private repeatedCount = 0;

  /** How many photos the next page leaves out. */
  get offset(): number {
    return this.photos.length + this.repeatedCount;
  }

  has(photo: AlbumPhoto): boolean {
    return this.keys.has(photo.key);
  }

  add({ items, finished, serverVersion }: PhotoPage): void {
    const before = this.photos.length;
    const fresh = items.filter(photo => !this.has(photo) && this.keys.add(photo.key));
    this.photos = [...this.photos, ...fresh];
    this.repeatedCount += before + items.length - this.photos.length;
    // A service that only repeats itself would be asked for ever.
    this.finished = finished || !fresh.length;
    this.serverVersion = serverVersion;
  }

  /** Answers how many of them were there. */
  remove(fileIds: ReadonlySet<string>): number {
    const gone = this.photos.filter(photo => fileIds.has(photo.fileId));
    for (const photo of gone) this.keys.delete(photo.key);
    if (gone.length) this.photos = this.photos.filter(photo => !fileIds.has(photo.fileId));
    return gone.length;
  }

  rename(fileId: string, filename: string): void {
    this.photos = this.photos.map(photo => (photo.fileId === fileId ? { ...photo, filename } : photo));
  }
}
