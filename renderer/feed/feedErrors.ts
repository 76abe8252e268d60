import { DomainError, messageOf } from '../foundation/errors';
import { translate } from '../foundation/i18n/i18n';
import { failureText } from '../foundation/network/failureText';

export class RecentFeedListFailedError extends DomainError {
  override name = 'RecentFeedListFailedError';

  constructor(cause: unknown, message = translate('最近列表请求失败')) {
    super({
      code: 'feed/recent_list_failed',
      message: messageOf(cause) ? failureText(cause) : message,
      cause,
    });
  }
}

export class RecentFeedHideFailedError extends DomainError {
  override name = 'RecentFeedHideFailedError';

  constructor(cause: unknown) {
    super({ code: 'feed/hide_failed', message: translate('隐藏失败'), cause });
  }
}
