import { readFile } from 'node:fs/promises';
import type { BlobFolder } from '../store/BlobFolder';
import { type PictureSize, type ScaledPicture, scalePicture } from './scalePicture';

const type = 'image/webp';

/** Pictures as clients show them. Each content is scaled once for each size. */
export class ScaledPictures {
  constructor(
    private readonly contents: BlobFolder,
    /** Each under the SHA-1 of what it was made of. */
    private readonly scaled: Record<PictureSize, BlobFolder>,
  ) {}

  /** Nothing for what is no picture. */
  async get(sha: string, size: PictureSize): Promise<ScaledPicture | undefined> {
    const kept = this.scaled[size];
    if (kept.has(sha)) return { type, body: await readFile(kept.pathOf(sha)) };
    const made = await scalePicture(this.contents.pathOf(sha), size);
    // Any other type is the content itself.
    if (made?.type === type) kept.put(sha, made.body);
    return made;
  }
}
