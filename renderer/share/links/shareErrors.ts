import { failureClass } from '../../foundation/errors';

export class ShareListFailedError extends failureClass(
  'ShareListFailedError',
  'share/list_failed',
  '分享列表请求失败',
) {}
export class ShareDeleteFailedError extends failureClass(
  'ShareDeleteFailedError',
  'share/delete_failed',
  '取消分享失败',
) {}
export class SharePwdFailedError extends failureClass(
  'SharePwdFailedError',
  'share/pwd_failed',
  '分享密码操作失败',
) {}
export class ShareLinkActionFailedError extends failureClass(
  'ShareLinkActionFailedError',
  'share/link_action_failed',
  '操作失败',
) {}
