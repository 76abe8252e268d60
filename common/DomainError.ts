import type { FailureReason } from './hostFailure';

export interface DomainErrorFields {
  /** An area and a reason, such as "auth/session_expired". */
  code: string;
  /** Ready to show: in the current language, with its values filled in. */
  message: string;
  /** What the message says, for whoever shows it later. */
  failure?: FailureReason;
  cause?: unknown;
  recoverable?: boolean;
}

/** The base of every failure that pages raise themselves, and of what they share with the host. */
export class DomainError extends Error {
  // Written out in each class, since the bundler shortens class names.
  override name = 'DomainError';
  readonly code: string;
  readonly failure?: FailureReason;
  readonly recoverable: boolean;

  constructor({ code, message, failure, cause, recoverable = true }: DomainErrorFields) {
    super(message, cause === undefined ? undefined : { cause });
    this.code = code;
    this.failure = failure;
    this.recoverable = recoverable;
  }
}

export const isDomainError = (value: unknown): value is DomainError => value instanceof DomainError;
