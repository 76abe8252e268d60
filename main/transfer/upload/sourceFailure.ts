import type { FailureReason } from '../../../common/hostFailure';
import { TransferErrorCode } from '../../../common/transferErrorCode';
import { eventWords, isSourceFileFailure, probeSourceFile } from '../failures';

interface SourceFailure {
  ret?: TransferErrorCode;
  /** Both in place of the engine's words, which are for developers. */
  msg?: string;
  failure?: FailureReason;
  reason?: string;
  osErrno?: string;
}

/** What the local file itself says about a failed upload, if the failure may lie with it. */
export async function sourceFailure(file: string, code: number | string | undefined): Promise<SourceFailure> {
  if (!isSourceFileFailure(code)) return {};
  const source = await probeSourceFile(file);
  if (source.status === 'missing') return { reason: source.reason };
  const words = eventWords('source/unreadable');
  if (source.status === 'denied')
    return { ret: TransferErrorCode.LOCAL_IO_DENIED, ...words, osErrno: source.osErrno };
  const isUnreadable = source.status === 'exists' && typeof code === 'number';
  return isUnreadable ? { ret: TransferErrorCode.SOURCE_READ_FAILED, ...words } : {};
}
