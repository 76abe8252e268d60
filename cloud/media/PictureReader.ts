import type { Store } from '../store/Store';
import { readPicture } from './readPicture';

/** Looks once into each content of the photo library, however it came into the drive. */
export class PictureReader {
  private reading: Promise<void> | undefined;
  private isStopped = false;

  constructor(private readonly store: Pick<Store, 'pictures' | 'blobs'>) {}

  /** With what an older cloud has left. Answers its stop. */
  start(): () => void {
    this.wake();
    return () => {
      this.isStopped = true;
    };
  }

  /** For whoever doesn't need the answer yet. */
  wake(): void {
    this.readNew().catch(error => console.error('Reading new pictures failed:', error));
  }

  /** Until every photo has its place in the order by date. */
  async readNew(): Promise<void> {
    while (!this.isStopped && this.store.pictures.unread()) {
      this.reading ??= this.readAll().finally(() => {
        this.reading = undefined;
      });
      await this.reading;
    }
  }

  async read(sha: string): Promise<void> {
    const { pictures, blobs } = this.store;
    const facts = pictures.get(sha) ?? (await readPicture(blobs.pathOf(sha)));
    if (!this.isStopped) pictures.keep(sha, facts);
  }

  private async readAll(): Promise<void> {
    while (!this.isStopped) {
      const sha = this.store.pictures.unread();
      if (!sha) return;
      await this.read(sha);
    }
  }
}
