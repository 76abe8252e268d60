import type { Updater } from './updater/Updater';

/** What updates at will and those that must be share: there is one updater, and one package at a time. */
export class UpdateDesk {
  /** The mandatory update that is being prepared or shown. While it is, nothing else is heard of updates. */
  flow?: Promise<void>;
  /** The person's answer to it has begun to end the client. */
  isLeaving = false;
  /** Where the last check has found an update. */
  address?: string;
  /** What the policy says of the package that is being fetched. */
  expectedSha256?: string;
  /** The package has passed its check and may be installed. */
  isVerified = false;

  constructor(readonly updater: Updater) {}
}
