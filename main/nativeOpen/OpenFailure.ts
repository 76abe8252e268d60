import { mapOsErrorToTransferCode, TransferErrorCode } from '../../common/transferErrorCode';

/** Why a document can't be opened, or its edits can't be sent; the message is for the person. */
export class OpenFailure extends Error {
  override name = 'OpenFailure';

  constructor(
    message: string,
    readonly errorCode: number,
  ) {
    super(message);
  }
}

/** The code of what the disk has refused. */
export const diskErrorCode = (error: unknown, direction: 'upload' | 'download'): number =>
  mapOsErrorToTransferCode(osCodeOf(error), direction) ?? TransferErrorCode.LOCAL_IO_DENIED;

function osCodeOf(error: unknown): string | undefined {
  const { code } = Object(error);
  return typeof code === 'string' ? code : undefined;
}
