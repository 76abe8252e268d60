import { DomainError } from '../../../common/DomainError';
import { translate } from '../i18n/i18n';

export class SafeBoxError extends DomainError {
  override name = 'SafeBoxError';
}

export class SafeBoxNotUnlockedError extends SafeBoxError {
  override name = 'SafeBoxNotUnlockedError';

  constructor() {
    super({ code: 'safeBox/not_unlocked', message: translate('保险箱未解锁，请先验证密码') });
  }
}

export class SafeBoxTokenExpiredError extends SafeBoxError {
  override name = 'SafeBoxTokenExpiredError';

  constructor(cause?: unknown) {
    super({ code: 'safeBox/token_expired', message: translate('保险箱令牌已失效，请重新验证密码'), cause });
  }
}

export class SafeBoxNotMemberError extends SafeBoxError {
  override name = 'SafeBoxNotMemberError';

  constructor() {
    super({ code: 'safeBox/not_member', message: translate('开通会员，专享保险箱所有功能') });
  }
}

export class SafeBoxVipExpiredError extends SafeBoxError {
  override name = 'SafeBoxVipExpiredError';

  constructor() {
    super({ code: 'safeBox/vip_expired', message: translate('续费会员，继续专享保险箱所有功能') });
  }
}

export class SafeBoxNotSetupError extends SafeBoxError {
  override name = 'SafeBoxNotSetupError';

  constructor() {
    super({ code: 'safeBox/not_setup', message: translate('未移入成功，请先开启保险箱') });
  }
}
