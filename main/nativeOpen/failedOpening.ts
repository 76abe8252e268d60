import type { NativeOpenStatus } from '../../common/nativeOpen';
import { TransferErrorCode } from '../../common/transferErrorCode';
import { eventWordsOf } from '../transfer/failures';
import { diskErrorCode, OpenFailure, statusWords } from './OpenFailure';
import { NoProgram, OpenDeclined } from './programs/OpenHelper';

/** What the page is told. Nothing needs to be said when the person has declined, or when the page finds another way. */
export function failedOpening(error: unknown): Omit<NativeOpenStatus, 'fileId'> {
  if (error instanceof OpenDeclined) return { status: 'cancelled' };
  // With a code it counts as a failure, although nobody is told of one.
  if (error instanceof NoProgram) {
    return { status: 'cancelled', errorCode: TransferErrorCode.TARGET_UNAVAILABLE };
  }
  if (error instanceof OpenFailure) return { status: 'error', ...error.words, errorCode: error.errorCode };
  const errorCode = diskErrorCode(error, 'download');
  const isFull = errorCode === TransferErrorCode.LOCAL_DISK_FULL;
  const { msg, failure } = eventWordsOf(error);
  const reason = isFull ? ({ code: 'disk/full' } as const) : (failure ?? msg);
  const words = statusWords('failure/with-reason', { what: { code: 'open/failed' }, reason });
  return { status: 'error', ...words, errorCode };
}
