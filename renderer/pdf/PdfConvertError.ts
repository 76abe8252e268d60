import { DomainError } from '../foundation/errors';
import { translate, translateRuntimeText } from '../foundation/i18n/i18n';
import { withReason } from '../foundation/network/failureText';

const failures = {
  over_size: () => ({ message: translate('不支持大于200M的文件'), recoverable: false }),
  no_space: () => ({ message: translate('转换失败，容量不足'), recoverable: false }),
  start_failed: (cause: unknown) => ({ message: withReason(translate('发起转换失败'), cause) }),
  query_failed: (cause: unknown) => ({ message: withReason(translate('进度查询失败'), cause) }),
  /** The cause is what the service says. */
  failed: (cause: unknown) => ({
    message: cause ? translateRuntimeText(String(cause)) : translate('转换失败'),
  }),
};

/** Why a PDF did not become a document. */
export class PdfConvertError extends DomainError {
  override name = 'PdfConvertError';

  constructor(
    readonly reason: keyof typeof failures,
    cause?: unknown,
  ) {
    super({ code: `pdf_convert/${reason}`, cause, ...failures[reason](cause) });
  }
}
