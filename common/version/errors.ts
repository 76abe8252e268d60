/*
 * Gives update failures a common class, with a fixed code for a refused source and another for a
 * failed package check; both are marked as not recoverable, and only the former can carry a cause.
 */
import { DomainError } from '../DomainError';

export class VersionError extends DomainError {
  override name = 'VersionError';
}

export class UntrustedUpdateSourceError extends VersionError {
  override name = 'UntrustedUpdateSourceError';

  constructor(message: string, cause?: unknown) {
    super({ message, cause, code: 'version/untrusted_update_source', recoverable: false });
  }
}

export class PackageVerifyError extends VersionError {
  override name = 'PackageVerifyError';

  constructor(message: string) {
    super({ message, code: 'version/package_verify_failed', recoverable: false });
  }
}
