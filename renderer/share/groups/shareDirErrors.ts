import { failureClass } from '../../foundation/errors';

export class ShareDirListFailedError extends failureClass(
  'ShareDirListFailedError',
  'shareDir/list_failed',
  '共享组列表请求失败',
) {}
export class ShareDirDetailFailedError extends failureClass(
  'ShareDirDetailFailedError',
  'shareDir/detail_failed',
  '共享组文件列表请求失败',
) {}
export class ShareDirDissolveFailedError extends failureClass(
  'ShareDirDissolveFailedError',
  'shareDir/dissolve_failed',
  '解散共享组失败',
) {}
export class ShareDirCreateFailedError extends failureClass(
  'ShareDirCreateFailedError',
  'shareDir/create_failed',
  '创建共享组失败',
) {}
export class ShareDirCopyFailedError extends failureClass(
  'ShareDirCopyFailedError',
  'shareDir/copy_failed',
  '添加到共享组失败',
) {}
export class ShareDirRenameFailedError extends failureClass(
  'ShareDirRenameFailedError',
  'shareDir/rename_failed',
  '重命名失败',
) {}
export class ShareDirDeleteFailedError extends failureClass(
  'ShareDirDeleteFailedError',
  'shareDir/delete_failed',
  '从共享组移除失败',
) {}
export class ShareDirCopyToHarbelFailedError extends failureClass(
  'ShareDirCopyToHarbelFailedError',
  'shareDir/copy_to_harbel_failed',
  '保存到Harbel失败',
) {}
