import { DomainError } from '../../foundation/errors';
import { translate } from '../../foundation/i18n/i18n';

export class ShareDirListFailedError extends DomainError {
  override name = 'ShareDirListFailedError';

  constructor(cause?: unknown, message = translate('共享组列表请求失败')) {
    super({ code: 'shareDir/list_failed', message, cause });
  }
}

export class ShareDirDetailFailedError extends DomainError {
  override name = 'ShareDirDetailFailedError';

  constructor(cause?: unknown, message = translate('共享组文件列表请求失败')) {
    super({ code: 'shareDir/detail_failed', message, cause });
  }
}

export class ShareDirDissolveFailedError extends DomainError {
  override name = 'ShareDirDissolveFailedError';

  constructor(cause?: unknown, message = translate('解散共享组失败')) {
    super({ code: 'shareDir/dissolve_failed', message, cause });
  }
}

export class ShareDirCreateFailedError extends DomainError {
  override name = 'ShareDirCreateFailedError';

  constructor(cause?: unknown, message = translate('创建共享组失败')) {
    super({ code: 'shareDir/create_failed', message, cause });
  }
}

export class ShareDirCopyFailedError extends DomainError {
  override name = 'ShareDirCopyFailedError';

  constructor(cause?: unknown, message = translate('添加到共享组失败')) {
    super({ code: 'shareDir/copy_failed', message, cause });
  }
}

export class ShareDirRenameFailedError extends DomainError {
  override name = 'ShareDirRenameFailedError';

  constructor(cause?: unknown, message = translate('重命名失败')) {
    super({ code: 'shareDir/rename_failed', message, cause });
  }
}

export class ShareDirDeleteFailedError extends DomainError {
  override name = 'ShareDirDeleteFailedError';

  constructor(cause?: unknown, message = translate('从共享组移除失败')) {
    super({ code: 'shareDir/delete_failed', message, cause });
  }
}

export class ShareDirCopyToHarbelFailedError extends DomainError {
  override name = 'ShareDirCopyToHarbelFailedError';

  constructor(cause?: unknown, message = translate('保存到Harbel失败')) {
    super({ code: 'shareDir/copy_to_harbel_failed', message, cause });
  }
}
