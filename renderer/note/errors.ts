import { failureClass } from '../foundation/errors';

export class NoteListFailedError extends failureClass(
  'NoteListFailedError',
  'note/list_failed',
  '笔记列表加载失败',
) {}
export class NoteDetailFailedError extends failureClass(
  'NoteDetailFailedError',
  'note/detail_failed',
  '笔记详情加载失败',
) {}
export class NoteAddFailedError extends failureClass(
  'NoteAddFailedError',
  'note/add_failed',
  '新建笔记失败',
) {}
export class NoteModifyFailedError extends failureClass(
  'NoteModifyFailedError',
  'note/modify_failed',
  '修改笔记失败',
) {}
/** Why one that can't be added or modified isn't. */
export class NoteTooLongError extends failureClass(
  'NoteTooLongError',
  'note/too_long',
  '一篇笔记连同图片最多 16 MB',
) {}
export class NoteDeleteFailedError extends failureClass(
  'NoteDeleteFailedError',
  'note/delete_failed',
  '删除笔记失败',
) {}
export class NoteGroupFailedError extends failureClass(
  'NoteGroupFailedError',
  'note/group_failed',
  '分组操作失败',
) {}
export class NoteMoveGroupFailedError extends failureClass(
  'NoteMoveGroupFailedError',
  'note/move_group_failed',
  '移动笔记失败',
) {}
