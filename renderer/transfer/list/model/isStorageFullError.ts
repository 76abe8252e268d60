const fullCodes: ReadonlySet<number | undefined> = new Set([1053, 1083, 1130, 13015, 22081]);

/** By the service's code: whether the drive has no room left. */
export const isStorageFullError = (code: number | undefined): boolean => fullCodes.has(code);
