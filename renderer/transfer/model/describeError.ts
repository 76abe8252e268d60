import { serverErrorTable } from '../../foundation/errors';
import { translate, translateRuntimeText } from '../../foundation/i18n/i18n';
import type { ServerText } from '../../foundation/i18n/serverTexts';
import type { UiText } from '../../foundation/i18n/uiTexts';

/** By HTTP status; the engine adds 200000 to it when the answer came late. */
const downloadLinkMessages: Record<number, ServerText | UiText> = {
  400: '下载地址已失效，请重试',
  403: '下载地址已失效或无访问权限，请重试',
  404: '文件不存在或下载地址已失效',
  451: '该文件因合规限制暂不支持下载',
};

/** Codes of the upload engine that mean this only beside such a text. */
const uploadDiagnostics: Record<number, { text: RegExp; message: UiText }> = {
  10002: {
    text: /^upload stalled: no channel made progress$/,
    message: '上传超时，请检查网络后重试',
  },
  10005: { text: /^bad json: .+ \(body = .*\)$/s, message: '上传服务器响应异常，请稍后重试' },
  10006: {
    text: /^(file not open|short read at offset \d+: got -\d+)$/,
    message: '读取本地文件失败，请重试',
  },
  10007: { text: /^server granted no channel$/, message: '上传服务器未分配通道，请稍后重试' },
  10008: { text: /^bad channel id$/, message: '上传通道无效，请重试' },
};

const withCode = (message: string, code: number) =>
  translate('{{message}}（错误码 {{code}}）', { message: translateRuntimeText(message), code });

/** What people read of a failed transfer. `fallback` is in their language already. */
export function describeTransferError(
  code: number | undefined,
  rawMessage: string | null | undefined,
  fallback: string,
  reason?: string,
): string {
  if (reason === 'upload_source_missing') return translate('本地文件已不存在。请重新选择文件。');
  if (code !== undefined) {
    const known =
      downloadLinkMessages[code] ?? downloadLinkMessages[code - 200_000] ?? serverErrorTable[code]?.message;
    if (known) return withCode(known, code);
  }
  const text = rawMessage?.trim();
  // The host speaks Chinese.
  if (text) return translateRuntimeText(text);
  return code === undefined ? fallback : withCode(fallback, code);
}

/** The content that was sent is not the one that was hashed. */
export const contentChanged = -89004;

/**
 * The same for uploads, whose engine explains some of its codes. A local reason hides the engine's code, which then
 * stands in the task's diagnostics: give that one.
 */
export function describeUploadError(
  code: number | undefined,
  rawMessage: string | null | undefined,
  fallback: string,
  reason?: string,
): string {
  if (code === contentChanged) return translate('文件在上传时有改动，请重试');
  const diagnostic = code !== undefined ? uploadDiagnostics[code] : undefined;
  if (
    code !== undefined &&
    reason !== 'upload_source_missing' &&
    diagnostic?.text.test(rawMessage?.trim() ?? '')
  )
    return withCode(diagnostic.message, code);
  return describeTransferError(code, rawMessage, fallback, reason);
}
