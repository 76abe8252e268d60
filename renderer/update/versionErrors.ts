import { DomainError } from '../foundation/errors';

export class VersionPolicyError extends DomainError {
  override name = 'VersionPolicyError';

  constructor(cause: unknown) {
    super({ code: 'version/policy_failed', message: '版本策略拉取失败', cause });
  }
}

export class VersionReportError extends DomainError {
  override name = 'VersionReportError';

  constructor(cause: unknown) {
    super({ code: 'version/report_failed', message: '版本上报重试 5 次仍失败', cause });
  }
}
