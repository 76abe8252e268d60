/** Up to this size a file is read at once, and its times are measured one by one. */
export const smallFileBytes = 64 * 1024;

export const isSmallFile = ({ fileSize }: { fileSize: number }): boolean =>
  fileSize > 0 && fileSize <= smallFileBytes;
