import type { Reader } from '../contents/reader';
import { newKey } from '../store/secrets';

/**
 * Online documents of a safe box open in the system's browser, which remembers their addresses. So each address has a pass
 * that is good once.
 */
export class DocumentPasses {
  private readonly unused = new Map<string, Reader>();

  give(reader: Reader): string {
    const pass = newKey();
    this.unused.set(pass, reader);
    return pass;
  }

  take(pass: string): Reader | undefined {
    const reader = this.unused.get(pass);
    this.unused.delete(pass);
    return reader;
  }
}
