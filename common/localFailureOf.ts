import type { HostFailureCode } from './hostFailure';

/** What people can do when the system refuses a file or folder that is downloaded; nothing for other codes. */
export function localFailureOf(code = ''): HostFailureCode | undefined {
  switch (code.trim().toUpperCase()) {
    case 'ENOSPC':
    case 'SQLITE_FULL':
      return 'disk/full';
    case 'EEXIST':
    case 'ENOTDIR':
      return 'disk/name-taken';
    case 'EACCES':
    case 'EPERM':
    case 'EROFS':
      return 'disk/refused';
    default:
      return undefined;
  }
}
