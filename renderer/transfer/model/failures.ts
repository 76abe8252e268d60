import type { FailureReason, HostFailureCode } from '../../../common/hostFailure';
import { localFailureOf } from '../../../common/localFailureOf';
import type { TransferTaskSnapshot } from '../../../common/transferTask';
import { inWords, reasonOf, reasonText } from '../../foundation/errors';
import { translateRuntimeText } from '../../foundation/i18n/i18n';
import { errorMessageOf, TransferError } from './errors';

/** What a task keeps of its failure. */
export type Told = Pick<TransferTaskSnapshot, 'errorMessage' | 'failure'>;

/** The same of one that has failed. */
export type Words = Told & { errorMessage: string };

export const noFailure: Told = { errorMessage: null, failure: undefined };

export function failedBy(code: HostFailureCode, values?: FailureReason['values']): Words {
  const { message: errorMessage, failure } = inWords(code, values);
  return { errorMessage, failure };
}

/** By whatever was thrown. */
export function failedWith(error: unknown, otherwise: HostFailureCode): Words {
  const failure = reasonOf(error);
  const errorMessage = errorMessageOf(error);
  return errorMessage ? { errorMessage, failure } : failedBy(otherwise);
}

/** The same for what a download writes. The system's own words name calls: people read what to do instead. */
export function failedLocally(error: unknown, otherwise: HostFailureCode): Words {
  const { code } = Object(error);
  const isOfSystem = typeof code === 'string' && /^E[A-Z]+$/.test(code);
  return isOfSystem ? failedBy(localFailureOf(code) ?? 'disk/refused') : failedWith(error, otherwise);
}

/** What people read of a failed task, in the language of this moment. */
export function failureTextOf({ errorMessage, failure }: Told): string | undefined {
  if (errorMessage === null) return undefined;
  // Earlier versions have kept nothing but a text, and the service has words of its own.
  return (failure && reasonText(failure)) ?? translateRuntimeText(errorMessage);
}

/** The same as an error, for whoever waits for the transfer. */
export const inError = ({ errorMessage: message, failure }: Words) => ({ message, failure });

export const failedUpload = (
  why: Words,
  about: { errorCode?: number; errorReason?: string; stage?: string; cause?: unknown } = {},
) => new TransferError({ code: 'transfer/upload_failed', ...inError(why), ...about });
