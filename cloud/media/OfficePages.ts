import type { BlobFolder } from '../store/BlobFolder';
import { runOffice } from './runOffice';

/** Office files as PDF. Each content is converted once, however often and by however many it is looked at. */
export class OfficePages {
  private readonly making = new Map<string, Promise<void>>();

  constructor(
    private readonly contents: BlobFolder,
    /** Each under the SHA-1 of what it was made of. */
    private readonly pdfs: BlobFolder,
  ) {}

  /** The PDF's place on the disk. */
  async pdfOf({ sha, name }: { sha: string; name: string }): Promise<string> {
    if (!this.pdfs.has(sha)) {
      const making = this.making.get(sha) ?? this.make(sha, name);
      this.making.set(sha, making);
      await making.finally(() => this.making.delete(sha));
    }
    return this.pdfs.pathOf(sha);
  }

  private make(sha: string, name: string): Promise<void> {
    return runOffice({ source: this.contents.pathOf(sha), name, to: 'pdf' }, file =>
      this.pdfs.copy(file, sha),
    );
  }
}
