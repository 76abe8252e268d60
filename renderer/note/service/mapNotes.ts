import type { Loose } from '../../../common/wire/command';
import {
  markdownNoteType,
  type NoteBasicInfo,
  type NoteBody,
  type NoteWireDetail,
  type NoteWireGroup,
} from '../../../common/wire/harbelNote';
import { noteThumbUrl } from '../../foundation/helpers/thumbUrl';
import { needed } from '../../foundation/request/needed';
import type { NoteEditorType, NoteGroup, NoteItem } from '../records';
import type { NoteRecord } from './NoteRecords';

export const editorTypeOf = (noteType: number | undefined): NoteEditorType =>
  noteType === markdownNoteType ? 'markdown' : 'richtext';

export const noteBodyOf = (noteType: number, content: string): NoteBody =>
  noteType === markdownNoteType
    ? { item_markdown: { markdown_content: content } }
    : { item_htmltext: { note_html_content: content } };

export function noteContentOf(note: Loose<NoteWireDetail>): string {
  const isMarkdown = note.note_basic_info?.note_type === markdownNoteType;
  const content = isMarkdown ? note.item_markdown?.markdown_content : note.item_htmltext?.note_html_content;
  return content ?? '';
}

/** Without its body, which lists don't have. */
export function mapNoteItem({
  note_basic_info: note = {},
}: {
  note_basic_info?: Loose<NoteBasicInfo>;
}): NoteItem {
  const noteId = needed(note.note_id);
  const noteType = note.note_type ?? 0;
  return {
    key: noteId,
    noteId,
    serverId: noteId,
    title: note.note_title ?? '',
    summary: note.note_summary ?? '',
    editorType: editorTypeOf(noteType),
    noteType,
    thumbUrl: noteThumbUrl(note.thumb_url) ?? '',
    thumbUrlList: note.thumb_url_list ?? [],
    createdAt: note.note_ctime ?? 0,
    updatedAt: note.note_mtime ?? 0,
    starFlag: note.star_flag === 1,
    md5: note.note_md5 ?? '',
    groupId: note.group_id ?? 0,
    content: '',
    contentFetched: false,
    dirty: false,
    clearTime: note.clear_time,
  };
}

export const mapNoteGroup = (group: Loose<NoteWireGroup>): NoteGroup => ({
  groupId: needed(group.group_id),
  groupName: group.group_name ?? '',
  noteCount: group.note_count ?? 0,
  enableUserOper: group.enable_user_oper ?? false,
  ctime: group.group_ctime ?? 0,
  mtime: group.group_mtime ?? 0,
});

/** A note as this page knows it, without the service. */
export const localNoteItem = (note: NoteRecord): NoteItem => ({
  key: note.key,
  noteId: note.serverId || note.key,
  serverId: note.serverId,
  title: note.title,
  summary: note.summary,
  editorType: editorTypeOf(note.noteType),
  noteType: note.noteType,
  thumbUrl: '',
  thumbUrlList: [],
  createdAt: note.changedAt,
  updatedAt: note.changedAt,
  starFlag: false,
  md5: '',
  groupId: note.groupId,
  content: note.content ?? '',
  contentFetched: !note.serverId || note.content !== undefined,
  dirty: note.isUnsent,
});

/** What was written here since the service had the note. */
export const unsentFields = ({ isUnsent, title, changedAt, content }: NoteRecord): Partial<NoteItem> =>
  isUnsent
    ? {
        title,
        updatedAt: changedAt,
        dirty: true,
        ...(content !== undefined && { content, contentFetched: true }),
      }
    : {};
