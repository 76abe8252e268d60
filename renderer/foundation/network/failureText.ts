import { messageOf, NetworkOfflineError } from '../errors';
import { isOfflineError } from './useAsyncAction';

/** What to tell people of a failure. A request without an answer only knows its address. */
export function failureText(failure: unknown): string {
  if (isOfflineError(failure)) return new NetworkOfflineError().message;
  return messageOf(failure) || String(failure);
}
