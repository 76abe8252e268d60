import { DomainError } from '../../foundation/errors';

/** What went wrong on the drive. Its codes begin with "disk/". */
export class DiskError extends DomainError {
  override name = 'DiskError';
}
