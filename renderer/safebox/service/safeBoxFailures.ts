import {
  messageOf,
  RequestProtocolError,
  SafeBoxError,
  SafeBoxNotMemberError,
  SafeBoxNotSetupError,
  SafeBoxVipExpiredError,
  SessionExpiredError,
} from '../../foundation/errors';
import { translate, translateRuntimeText } from '../../foundation/i18n/i18n';
import type { UiText } from '../../foundation/i18n/uiTexts';
import { withReason } from '../../foundation/network/failureText';
import { isOfflineError } from '../../foundation/network/useAsyncAction';
import type { SafeBoxSetupStatus } from '../records';

/** The token has run out, or the box is locked. Either way the password is asked for again. */
const closings: readonly unknown[] = [25707, 25708];

/** The sealed password is too old, or not of this account. */
const sealRefused = 25715;

/**
 * The day's tries with the password or with the questions are used up, or the box is locked; or it can't do without a
 * way to recover the password, or keeps the one that it has. Another try with the same would end the same.
 */
const endsOfTries: readonly unknown[] = [25704, 25706, 25708, 25711, 25722];

/** What the service says of an account that can't use the box, or not fully. */
const refusals: Record<number, { status: SafeBoxSetupStatus; Failure: new () => SafeBoxError }> = {
  25700: { status: 'not_member', Failure: SafeBoxNotMemberError },
  25701: { status: 'vip_expired', Failure: SafeBoxVipExpiredError },
  25702: { status: 'not_setup', Failure: SafeBoxNotSetupError },
};

const codeOf = (error: unknown) => (error instanceof RequestProtocolError ? error.ret : undefined);

export const isTokenRefused = (error: unknown): boolean => closings.includes(codeOf(error));
export const refusalOf = (error: unknown) => refusals[codeOf(error) ?? 0];
export const refusalBy = (status: SafeBoxSetupStatus) =>
  Object.values(refusals).find(refusal => refusal.status === status);

/** Has these words for people, unless the cause has better ones. */
function failureOf(reason: string, cause: unknown, message: string): unknown {
  const isClear =
    cause instanceof SafeBoxError || cause instanceof SessionExpiredError || isOfflineError(cause);
  return isClear ? cause : new SafeBoxError({ code: `safeBox/${reason}`, message, cause });
}

/** Says what didn't work, and why. */
export const failureWith = (reason: string, text: UiText, cause: unknown): unknown =>
  failureOf(reason, cause, withReason(translateRuntimeText(text), cause));

/** For `catch`. */
export const failingWith =
  (reason: string, text: UiText) =>
  (cause: unknown): never => {
    throw failureWith(reason, text, cause);
  };

/** For passwords that were sealed a moment ago. */
export function failingByClock(cause: unknown): never {
  if (codeOf(cause) !== sealRefused) throw cause;
  const message = translate('本机时间不准确，请校准系统时间后重试');
  throw new SafeBoxError({ code: 'safeBox/wrong_clock', message, cause });
}

/** For passwords and proofs: of the reasons only those that end all tries are told. */
export const failingPlainly =
  (reason: string, text: UiText) =>
  (cause: unknown): never => {
    const isEnd = endsOfTries.includes(codeOf(cause));
    throw failureOf(reason, cause, isEnd ? messageOf(cause) : translateRuntimeText(text));
  };
