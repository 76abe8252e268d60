import type { UploadContext } from '../model/records';

/** For a content that may be another. */
export function withoutHash(context: UploadContext): UploadContext {
  const { fileSha, fileShaList, fileMark, ...others } = context;
  return others;
}

/** The album that the file joins once it is in the drive. */
export const albumOf = ({ input, relDir }: UploadContext): number | undefined =>
  relDir ? undefined : input.albumId;

/** Where the next run finds them. */
export interface StoredUploads {
  setUploadContext(taskId: string, context: UploadContext): void;
  removeUploadContext(taskId: string): void;
}

/** What each upload could be tried again with, here and in the store. */
export class UploadContexts {
  private readonly contexts = new Map<string, UploadContext>();

  constructor(private readonly stored: StoredUploads) {}

  get(taskId: string): UploadContext | undefined {
    return this.contexts.get(taskId);
  }

  has(taskId: string): boolean {
    return this.contexts.has(taskId);
  }

  entries(): Iterable<[taskId: string, context: UploadContext]> {
    return this.contexts;
  }

  keep(taskId: string, context: UploadContext): void {
    this.contexts.set(taskId, context);
    this.store(taskId, context);
  }

  /** The stored copy holds no token. */
  store(taskId: string, context: UploadContext): void {
    const { safeToken, wasSafeBox, ...input } = context.input;
    const isOfSafeBox = wasSafeBox || safeToken !== undefined;
    this.stored.setUploadContext(taskId, {
      ...context,
      input: { ...input, filePaths: [context.filePath], ...(isOfSafeBox && { wasSafeBox: true }) },
    });
  }

  forget(taskId: string): void {
    this.contexts.delete(taskId);
    this.stored.removeUploadContext(taskId);
  }

  /** Those of an earlier run come from the store. */
  restore(contexts: Map<string, UploadContext>): void {
    for (const [taskId, context] of contexts) this.contexts.set(taskId, context);
  }

  /** The stored ones stay. */
  clear(): void {
    this.contexts.clear();
  }
}
