import type { HostFailureCode } from '../../../common/hostFailure';
import type { TransferTaskSnapshot } from '../../../common/transferTask';
import { serverErrorTable } from '../../foundation/errors';
import { contentChanged } from './errors';
import { failedBy, type Words } from './failures';

type About = Partial<Pick<TransferTaskSnapshot, 'errorCode' | 'errorReason' | 'errorMessage' | 'failure'>>;

/** Why an upload has failed, by what the host and the service have told of it. */
export function describeUploadError(
  { errorCode: code, errorReason, errorMessage, failure }: About,
  otherwise: HostFailureCode,
): Words {
  if (errorReason === 'upload_source_missing') return failedBy('source/missing');
  if (code === contentChanged) return failedBy('upload/content-changed');
  if (failure) return failedBy(failure.code, failure.values);
  if (code !== undefined && serverErrorTable[code])
    return failedBy('failure/with-code', {
      message: { code: 'service/refused', values: { ret: code } },
      code,
    });
  const text = errorMessage?.trim();
  if (text) return { errorMessage: text, failure: undefined };
  return code === undefined
    ? failedBy(otherwise)
    : failedBy('failure/with-code', { message: { code: otherwise }, code });
}
