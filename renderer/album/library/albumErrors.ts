import { DomainError, messageOf } from '../../foundation/errors';
import { translate } from '../../foundation/i18n/i18n';
import { failureText } from '../../foundation/network/failureText';

/** People read why it failed; where nobody knows, what. */
const reasonOr = (what: string, cause: unknown): string => (messageOf(cause) ? failureText(cause) : what);

export class AlbumListFailedError extends DomainError {
  override name = 'AlbumListFailedError';

  constructor(cause: unknown) {
    super({ code: 'album/list_failed', message: reasonOr(translate('相册列表请求失败'), cause), cause });
  }
}

export class AlbumGroupRenameFailedError extends DomainError {
  override name = 'AlbumGroupRenameFailedError';

  constructor(cause: unknown) {
    super({
      code: 'album/group_rename_failed',
      message: reasonOr(translate('相册分组重命名失败'), cause),
      cause,
    });
  }
}

export class AlbumGroupDeleteFailedError extends DomainError {
  override name = 'AlbumGroupDeleteFailedError';

  constructor(cause: unknown) {
    super({
      code: 'album/group_delete_failed',
      message: reasonOr(translate('相册分组删除失败'), cause),
      cause,
    });
  }
}
