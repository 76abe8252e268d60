import { translate } from '../../foundation/i18n/i18n';
import { withReason } from '../../foundation/network/failureText';
import { DiskError } from '../api/DiskError';
import { archiveRetCodes } from './archiveLimits';

const codes = {
  'disk/compress_encrypted': archiveRetCodes.ENCRYPTED,
  'disk/compress_password_wrong': archiveRetCodes.PASSWORD_WRONG,
  'disk/compress_space_insufficient': archiveRetCodes.SPACE_INSUFFICIENT,
};
type KnownCode = keyof typeof codes;

const messages: Record<KnownCode, () => string> = {
  'disk/compress_encrypted': () => translate('压缩包已加密，请输入密码'),
  'disk/compress_password_wrong': () => translate('密码输入有误，请重新输入'),
  'disk/compress_space_insufficient': () => translate('存储空间不足'),
};

export const retOf = (error: unknown) => (error as { ret?: number } | undefined)?.ret;

/** The text of a refusal is for the log: it holds addresses. What the service says for people is beside it. */
export function archiveFailure(code: string, what: string, cause: unknown): DiskError {
  const { ret, reason } = cause as { ret?: number; reason?: string };
  const why = ret === undefined ? cause : reason && new Error(reason);
  return new DiskError({ code, message: why ? withReason(what, why) : what, cause });
}

/** Tells apart what the user can do something about. */
export function wrapCompressError(cause: unknown, code: string, what: string): DiskError {
  const known = (Object.keys(codes) as KnownCode[]).find(each => codes[each] === retOf(cause));
  if (known) return new DiskError({ code: known, message: messages[known](), cause });
  return archiveFailure(code, what, cause);
}

/** The service's return code behind a failure, if it is one of those. */
export const decompressErrorCode = (error: unknown): number | undefined =>
  codes[(error as { code?: KnownCode } | undefined)?.code as KnownCode];
