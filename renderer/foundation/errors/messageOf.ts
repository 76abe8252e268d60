import { type HostFailureCode, hostFailureTexts } from '../../../common/hostFailure';
import { translateRuntimeText } from '../i18n/i18n';
import type { UiText } from '../i18n/uiTexts';

const hostTexts: Record<HostFailureCode, UiText> = hostFailureTexts;

/** What only programmers understand, such as "Cannot read properties of null". */
const faultsOfProgram = [TypeError, RangeError, ReferenceError, SyntaxError];

/** Such as "ENOSPC: no space left on device, write". */
const isOfSystem = ({ message }: Error): boolean => /^E[A-Z]+: /.test(message);

export const isFaultOfProgram = (error: unknown): boolean =>
  faultsOfProgram.some(Fault => error instanceof Fault);

/** What an error says to people. The host speaks Chinese and adds a code; here it gets the language of the page. */
export function messageOf(error: unknown): string {
  if (!(error instanceof Error) || isFaultOfProgram(error) || isOfSystem(error)) return '';
  const { code = '', values } = error as { code?: string; values?: Record<string, string | number> };
  return Object.hasOwn(hostTexts, code)
    ? translateRuntimeText(hostTexts[code as HostFailureCode], values)
    : error.message;
}
