import type { Cloud } from '../Cloud';
import type { CloudRequest } from '../CloudRequest';
import type { Answer } from '../route';
import { signedIn } from '../signedIn';
import type { Account } from '../store/AccountTable';
import { signInFirst } from './page';

/** For pages that are about an account: whoever isn't signed in does that first. */
export function forAccount(
  request: CloudRequest,
  cloud: Cloud,
  run: (account: Account) => Answer | Promise<Answer>,
): Answer | Promise<Answer> {
  const account = signedIn(request, cloud);
  return account ? run(account) : signInFirst(request, cloud);
}
