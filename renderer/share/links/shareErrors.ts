import { DomainError } from '../../foundation/errors';
import { translate } from '../../foundation/i18n/i18n';

export class ShareListFailedError extends DomainError {
  override name = 'ShareListFailedError';

  constructor(cause?: unknown, message = translate('分享列表请求失败')) {
    super({ code: 'share/list_failed', message, cause });
  }
}

export class ShareDeleteFailedError extends DomainError {
  override name = 'ShareDeleteFailedError';

  constructor(cause?: unknown, message = translate('取消分享失败')) {
    super({ code: 'share/delete_failed', message, cause });
  }
}

export class SharePwdFailedError extends DomainError {
  override name = 'SharePwdFailedError';

  constructor(cause?: unknown, message = translate('分享密码操作失败')) {
    super({ code: 'share/pwd_failed', message, cause });
  }
}

export class ShareLinkActionFailedError extends DomainError {
  override name = 'ShareLinkActionFailedError';

  constructor(cause?: unknown, message = translate('操作失败')) {
    super({ code: 'share/link_action_failed', message, cause });
  }
}
