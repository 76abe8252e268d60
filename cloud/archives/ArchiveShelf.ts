import type { BlobFolder } from '../store/BlobFolder';
import type { Archive } from './Archive';
import { type ListedEntry, listedEntries } from './listedEntries';
import { openArchive } from './openArchive';

export interface OpenedArchive extends Archive {
  listed: ListedEntry[];
}

const mostKept = 10;

/** Archives that somebody has looked into lately: a long list is read once. */
export class ArchiveShelf {
  private readonly archives = new Map<string, Promise<OpenedArchive>>();

  constructor(private readonly blobs: BlobFolder) {}

  /** By the SHA-1 of its content. */
  open(sha: string): Promise<OpenedArchive> {
    const known = this.archives.get(sha);
    if (known) return known;
    const opening = this.read(sha);
    opening.catch(() => this.archives.delete(sha));
    this.archives.set(sha, opening);
    const [oldest] = this.archives.keys();
    if (this.archives.size > mostKept) this.archives.delete(oldest!);
    return opening;
  }

  private async read(sha: string): Promise<OpenedArchive> {
    const archive = await openArchive(this.blobs.pathOf(sha));
    return { ...archive, listed: listedEntries(archive.entries) };
  }
}
