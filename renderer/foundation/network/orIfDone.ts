import { isOfflineError } from './useAsyncAction';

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
    const found = isOfflineError(error) && (await look().catch(() => false as const));
    if (!found) throw error;
    return found;
  }
}
