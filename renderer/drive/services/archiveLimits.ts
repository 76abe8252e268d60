const gib = 1024 ** 3;

/** The largest archive that is unpacked online, by membership. */
export const archiveSizeLimitByTier = { NONE: 0, NORMAL: 2 * gib, SUPER: 4 * gib };

/** Return codes of the archive commands. */
export const archiveRetCodes = {
  ENCRYPTED: 156318,
  PASSWORD_WRONG: 156336,
  SPACE_INSUFFICIENT: 22081,
  SERVER_BUSY: 50000,
};
