import { giveUpAfter } from '../../../common/limit';
import { isOfflineError } from './useAsyncAction';

/** In milliseconds: where nothing answers any more, people have waited for the first answer already. */
const longestLook = 3000;

/**
 * The answer to a change. When none comes, the service may have made the change all the same: then `look` finds out, and
 * what it has found stands for the answer.
 */
export async function orIfDone<Answer, Found>(
  asked: Promise<Answer>,
  look: () => Promise<Found | false | undefined>,
): Promise<Answer | Found> {
  try {
    return await asked;
  } catch (error) {
    if (!isOfflineError(error)) throw error;
    const giveUp = new Promise<false>(resolve => giveUpAfter(longestLook, () => resolve(false)));
    const found = await Promise.race([look().catch(() => false as const), giveUp]);
    if (!found) throw error;
    return found;
  }
}
