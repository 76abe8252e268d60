interface VersionErrorFields {
  message: string;
  code: string;
  cause?: unknown;
  recoverable?: boolean;
}

export class VersionError extends Error {
  override name = 'VersionError';
  readonly code: string;
  readonly recoverable: boolean;

  constructor({ message, code, cause, recoverable = true }: VersionErrorFields) {
    super(message, cause === undefined ? undefined : { cause });
    this.code = code;
    this.recoverable = recoverable;
  }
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
