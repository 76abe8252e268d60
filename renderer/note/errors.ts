import { DomainError } from '../foundation/errors';
import { translate } from '../foundation/i18n/i18n';

const failures = {
  'note/list_failed': '笔记列表加载失败',
  'note/detail_failed': '笔记详情加载失败',
  'note/add_failed': '新建笔记失败',
  'note/modify_failed': '修改笔记失败',
  'note/delete_failed': '删除笔记失败',
  'note/group_failed': '分组操作失败',
  'note/move_group_failed': '移动笔记失败',
} as const;

/** A class for one kind of failure, with its own message for want of a better one. */
const noteFailure = (code: keyof typeof failures, name: string) =>
  class extends DomainError {
    override name = name;

    constructor(message: string = translate(failures[code]), cause?: unknown) {
      super({ code, message, cause });
    }
  };

export class NoteListFailedError extends noteFailure('note/list_failed', 'NoteListFailedError') {}
export class NoteDetailFailedError extends noteFailure('note/detail_failed', 'NoteDetailFailedError') {}
export class NoteAddFailedError extends noteFailure('note/add_failed', 'NoteAddFailedError') {}
export class NoteModifyFailedError extends noteFailure('note/modify_failed', 'NoteModifyFailedError') {}
export class NoteDeleteFailedError extends noteFailure('note/delete_failed', 'NoteDeleteFailedError') {}
export class NoteGroupFailedError extends noteFailure('note/group_failed', 'NoteGroupFailedError') {}
export class NoteMoveGroupFailedError extends noteFailure(
  'note/move_group_failed',
  'NoteMoveGroupFailedError',
) {}
