import { TransferErrorCode } from '../../../common/transferErrorCode';
import { isSourceFileFailure, probeSourceFile } from '../failures';

interface SourceFailure {
  ret?: TransferErrorCode;
  reason?: string;
  osErrno?: string;
}

/** What the local file itself says about a failed upload, if the failure may lie with it. */
export async function sourceFailure(file: string, code: number | string | undefined): Promise<SourceFailure> {
  if (!isSourceFileFailure(code)) return {};
  const source = await probeSourceFile(file);
  if (source.status === 'missing') return { reason: source.reason };
  if (source.status === 'denied') return { ret: TransferErrorCode.LOCAL_IO_DENIED, osErrno: source.osErrno };
  const isUnreadable = source.status === 'exists' && typeof code === 'number';
  return isUnreadable ? { ret: TransferErrorCode.SOURCE_READ_FAILED } : {};
}
