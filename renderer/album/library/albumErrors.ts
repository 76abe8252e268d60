import { DomainError } from '../../foundation/errors';
import { translate } from '../../foundation/i18n/i18n';

export class AlbumListFailedError extends DomainError {
  override name = 'AlbumListFailedError';

  constructor(cause: unknown) {
    super({ code: 'album/list_failed', message: translate('相册列表请求失败'), cause });
  }
}

export class AlbumGroupRenameFailedError extends DomainError {
  override name = 'AlbumGroupRenameFailedError';

  constructor(cause: unknown) {
    super({ code: 'album/group_rename_failed', message: translate('相册分组重命名失败'), cause });
  }
}

export class AlbumGroupDeleteFailedError extends DomainError {
  override name = 'AlbumGroupDeleteFailedError';

  constructor(cause: unknown) {
    super({ code: 'album/group_delete_failed', message: translate('相册分组删除失败'), cause });
  }
}
