import { type FailureReason, type HostFailureCode, hostTextOf } from '../../common/hostFailure';
import type { NativeOpenStatus } from '../../common/nativeOpen';
import { mapOsErrorToTransferCode, TransferErrorCode } from '../../common/transferErrorCode';

type StatusWords = Pick<NativeOpenStatus, 'error' | 'failure'>;

/** What a page is told of a failure. */
export function statusWords(code: HostFailureCode, values?: FailureReason['values']): StatusWords {
  const failure = { code, values };
  return { error: hostTextOf(failure), failure };
}

/** Why a document can't be opened, or its edits can't be sent. */
export class OpenFailure extends Error {
  override name = 'OpenFailure';

  constructor(
    readonly words: StatusWords,
    readonly errorCode: number,
  ) {
    super(words.error);
  }
}

/** The code of what the disk has refused. */
export const diskErrorCode = (error: unknown, direction: 'upload' | 'download'): number =>
  mapOsErrorToTransferCode(osCodeOf(error), direction) ?? TransferErrorCode.LOCAL_IO_DENIED;

function osCodeOf(error: unknown): string | undefined {
  const { code } = Object(error);
  return typeof code === 'string' ? code : undefined;
}
