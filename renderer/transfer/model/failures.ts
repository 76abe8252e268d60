import type { FailureReason, HostFailureCode } from '../../../common/hostFailure';
import { localFailureOf } from '../../../common/localFailureOf';
import type { TransferTaskSnapshot } from '../../../common/transferTask';
import { inWords, reasonOf, reasonText } from '../../foundation/errors';
import { translateRuntimeText } from '../../foundation/i18n/i18n';
import { errorMessageOf } from './errors';

/** What a task keeps of its failure. */
export type Told = Pick<TransferTaskSnapshot, 'errorMessage' | 'failure'>;

export const noFailure: Told = { errorMessage: null, failure: undefined };

export function failedBy(code: HostFailureCode, values?: FailureReason['values']): Told {
  const { message: errorMessage, failure } = inWords(code, values);
  return { errorMessage, failure };
}

/** By whatever was thrown. */
export function failedWith(error: unknown, otherwise: HostFailureCode): Told {
  const failure = reasonOf(error);
  const errorMessage = errorMessageOf(error);
  return errorMessage ? { errorMessage, failure } : failedBy(otherwise);
}

/** The same for what a download writes. The system's own words name calls: people read what to do instead. */
export function failedLocally(error: unknown, otherwise: HostFailureCode): Told {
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
