import { TransferErrorCode } from '../../../common/transferErrorCode';
import { isSourceFileFailure, probeSourceFile } from '../failures';

interface SourceFailure {
  ret?: TransferErrorCode;
  /** In place of the engine's words, which are for developers. */
  msg?: string;
  reason?: string;
  osErrno?: string;
}

/** What the local file itself says about a failed upload, if the failure may lie with it. */
export async function sourceFailure(file: string, code: number | string | undefined): Promise<SourceFailure> {
  if (!isSourceFileFailure(code)) return {};
  const source = await probeSourceFile(file);
  if (source.status === 'missing') return { reason: source.reason };
  const msg = '读取本地文件失败，请重试';
  if (source.status === 'denied')
    return { ret: TransferErrorCode.LOCAL_IO_DENIED, msg, osErrno: source.osErrno };
  const isUnreadable = source.status === 'exists' && typeof code === 'number';
  return isUnreadable ? { ret: TransferErrorCode.SOURCE_READ_FAILED, msg } : {};
}
