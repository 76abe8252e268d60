import { textOfError } from '../../../common/textOfError';
import { DomainError, type DomainErrorFields, inWords, isFaultOfProgram } from '../../foundation/errors';
import { translate } from '../../foundation/i18n/i18n';

interface TransferErrorFields extends DomainErrorFields {
  errorCode?: number;
  errorReason?: string;
  stage?: string;
}

export class TransferError extends DomainError {
  override name = 'TransferError';
  readonly errorCode?: number;
  readonly errorReason?: string;
  /** Where it failed. */
  readonly stage?: string;

  constructor({ errorCode, errorReason, stage, ...fields }: TransferErrorFields) {
    super(fields);
    this.errorCode = errorCode;
    this.errorReason = errorReason;
    this.stage = stage;
  }
}

/** The link died while the host's queue was full: with a new one the download goes on. */
export class DownloadLinkExpiredError extends TransferError {
  override name = 'DownloadLinkExpiredError';

  constructor() {
    super({ code: 'transfer/download_link_expired', message: 'Queued download link expired' });
  }
}

/** The content that was sent is not the one that was hashed. */
export const contentChanged = -89004;

/** Somebody has written to the file since it was hashed. Once they are done, it can be sent. */
export class ContentChangedError extends TransferError {
  override name = 'ContentChangedError';

  constructor() {
    super({
      code: 'transfer/upload_failed',
      ...inWords('upload/content-changed'),
      errorCode: contentChanged,
    });
  }
}

export class OfflineError extends TransferError {
  override name = 'OfflineError';
}

interface UploadErrorFields extends Pick<DomainErrorFields, 'message' | 'failure' | 'cause'> {
  ret?: number;
  traceId?: string;
  httpStatus?: number;
}

/** The service could not say whether it has the content. */
export class UploadError extends DomainError {
  override name = 'UploadError';
  readonly ret?: number;
  readonly traceId?: string;
  readonly httpStatus?: number;

  constructor({ ret, traceId, httpStatus, ...fields }: UploadErrorFields) {
    super({ code: 'upload/check_failed', ...fields });
    this.ret = ret;
    this.traceId = traceId;
    this.httpStatus = httpStatus;
  }
}

const canceledCode = 'transfer/canceled';

export const uploadCanceled = () =>
  new TransferError({ code: canceledCode, message: translate('上传已取消') });
export const downloadCanceled = () =>
  new TransferError({ code: canceledCode, message: translate('下载已取消') });

/** Nobody needs to be told: whoever canceled knows. */
export const isCanceledError = (value: unknown): boolean => Object(value).code === canceledCode;

/** Nothing where a program speaks to programmers: people get the usual words. */
export function errorMessageOf(value: unknown): string {
  if (isFaultOfProgram(value)) return '';
  return textOfError(value);
}

const transferErrorOf = (value: unknown) => (value instanceof TransferError ? value : undefined);

export const transferErrorCodeOf = (value: unknown) => transferErrorOf(value)?.errorCode;
export const transferErrorReasonOf = (value: unknown) => transferErrorOf(value)?.errorReason;
export const transferErrorStageOf = (value: unknown) => transferErrorOf(value)?.stage;
