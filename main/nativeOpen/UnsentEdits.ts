import type { AccountEdits } from './EditStorage';

export interface RecoveryHooks {
  before(): void;
  after(): Promise<void>;
}

/**
 * Freezes saved edits that were never handed over, so that they wait for upload. Runs of one account follow each
 * other. Answers how many there were.
 */
export async function recoverUnsentEdits(
  _edits: AccountEdits,
  _isActive: (fileId: string) => boolean,
  _hooks?: RecoveryHooks,
): Promise<number> {
  throw new Error('Not built yet');
}
