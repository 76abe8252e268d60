import { transferFailureTexts } from '../../common/transferFailures';

type Failure = keyof typeof transferFailureTexts;

/** Whether the text of a row in the list of transfers gives one of these reasons. */
export const rowTells = (row: string, ...reasons: Failure[]) =>
  reasons.some(reason => row.includes(transferFailureTexts[reason]));
