import { legalFileName, sanitizeEditFileName } from '../../../common/fileNames';

const isWindows = process.platform === 'win32';

/** Names a work folder, a snapshot and their records. One in capitals isn't one. */
export const isCopyId = (value: unknown): value is string =>
  typeof value === 'string' && /^[\da-f]{8}-[\da-f]{4}-4[\da-f]{3}-[89ab][\da-f]{3}-[\da-f]{12}$/.test(value);

export const isSha256 = (value: unknown): value is string =>
  typeof value === 'string' && /^[\da-f]{64}$/.test(value);

export const isSha1 = (value: unknown): value is string =>
  typeof value === 'string' && /^[\da-f]{40}$/i.test(value);

/** A name that leads nowhere else, on any system. */
export const isSafeBaseName = (name: unknown): name is string =>
  typeof name === 'string' && !['', '.', '..'].includes(name) && !/[/\\\0]/.test(name);

/** A name that a file can have here. */
export const isPlainFileName = (name: unknown, windows = isWindows): name is string =>
  isSafeBaseName(name) && legalFileName(name, windows) === name;

/** The name of a cloud file's snapshot on this system. */
export const snapshotName = (fileName: string): string => sanitizeEditFileName(fileName, isWindows);

export const sameEditName = (a: string | undefined, b: string | undefined): boolean =>
  Boolean(a && b) && (isWindows ? a!.toLowerCase() === b!.toLowerCase() : a === b);
