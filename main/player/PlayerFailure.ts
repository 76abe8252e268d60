import type { HostFailureCode } from '../../common/hostFailure';

/** Why the player can't do what it was asked for. The code says it to people. */
export class PlayerFailure extends Error {
  override name = 'PlayerFailure';

  constructor(
    message: string,
    readonly code: HostFailureCode,
  ) {
    super(message);
  }
}
