import { type FailureReason, type HostFailureCode, hostFailureTexts } from '../../../common/hostFailure';
import { translateRuntimeText } from '../i18n/i18n';
import type { ServerText } from '../i18n/serverTexts';
import type { UiText } from '../i18n/uiTexts';
import { mapServerError } from './serverErrors';

const texts: Record<HostFailureCode, UiText | ServerText> = hostFailureTexts;

/** What only programmers understand, such as "Cannot read properties of null". */
const faultsOfProgram = [TypeError, RangeError, ReferenceError, SyntaxError];

/** Such as "ENOSPC: no space left on device, write". */
const isOfSystem = ({ message }: Error): boolean => /^E[A-Z]+: /.test(message);

export const isFaultOfProgram = (error: unknown): boolean =>
  faultsOfProgram.some(Fault => error instanceof Fault);

/** What an error says to people. The host speaks Chinese and adds a code; here it gets the language of the page. */
export function messageOf(error: unknown): string {
  if (!(error instanceof Error) || isFaultOfProgram(error) || isOfSystem(error)) return '';
  const reason = reasonOf(error);
  return (reason && reasonText(reason)) ?? error.message;
}

/** Why something has failed, if there is a code for it. */
export function reasonOf(error: unknown): FailureReason | undefined {
  const { failure, code, values } = Object(error);
  return failure ?? (Object.hasOwn(texts, code) ? { code, values } : undefined);
}

/** What an error is made of that people may read later, too. */
export function inWords(code: HostFailureCode, values?: FailureReason['values']) {
  const failure: FailureReason = { code, values };
  return { message: reasonText(failure)!, failure };
}

/** In the present language. Nothing for a code that only a newer version knows. */
export function reasonText({ code, values = {} }: FailureReason): string | undefined {
  if (code === 'service/refused') return mapServerError(Number(values.ret)).message;
  if (!Object.hasOwn(texts, code)) return undefined;
  const parts = Object.entries(values).map(([name, value]) => [
    name,
    typeof value === 'object' ? reasonText(value) : value,
  ]);
  return translateRuntimeText(texts[code], Object.fromEntries(parts));
}
