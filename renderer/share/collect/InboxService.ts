import { createServiceToken } from '../../foundation/container/ServiceContainer';
import { DomainError, type DomainErrorFields, failureClass } from '../../foundation/errors';
import { translate } from '../../foundation/i18n/i18n';
import type { InboxApi, InboxFolder, InboxLink } from './InboxApi';

export class InboxCreateError extends failureClass(
  'InboxCreateError',
  'inbox/create_failed',
  '创建收集链接失败',
) {}

export class InboxPolicyError extends DomainError {
  override name = 'InboxPolicyError';

  constructor(fields: Partial<DomainErrorFields> = {}) {
    super({ code: 'inbox/policy_failed', message: translate('收集策略设置失败'), ...fields });
  }
}

export const inboxServiceToken = createServiceToken<InboxService>('InboxService');

/** Lets other people send files into a folder, for as long as the user wants it. */
export class InboxService {
  constructor(private readonly needs: { api: InboxApi }) {}

  async createInbox(folder: InboxFolder): Promise<InboxLink> {
    try {
      return await this.needs.api.createInbox(folder);
    } catch (cause) {
      throw new InboxCreateError(cause);
    }
  }

  async setExpiredTime(inboxKey: string, expiredTime: number): Promise<void> {
    try {
      await this.needs.api.setAccessPolicy({ inboxKey, expiredTime });
    } catch (cause) {
      const message = translate('设置截止时间失败');
      throw new InboxPolicyError({ code: 'inbox/set_expired_time_failed', message, cause });
    }
  }

  async stopInbox(inboxKey: string): Promise<void> {
    try {
      await this.needs.api.setAccessPolicy({ inboxKey, isCloseInbox: true });
    } catch (cause) {
      throw new InboxPolicyError({ code: 'inbox/stop_failed', message: translate('停止收集失败'), cause });
    }
  }
}
