import { change, command, commandsOf, deed, type Empty } from './command';

/** Short documents of the account, in HTML or markdown. Times are in milliseconds since 1970. */
export const harbelNote = commandsOf('harbelNote', {
  NoteAdd: deed<NoteAddRequest, NoteAddAnswer>(14001),
  /** Into the deleted notes. */
  NoteDelete: change<{ note_ids: string[] }, NoteResultsAnswer>(14002),
  /** Must not come a second time, when the note is newer. */
  NoteModify: deed<NoteModifyRequest, NoteModifyAnswer>(14003),
  NoteDetail: command<{ note_id: string; is_from_recycle: boolean }, { item: NoteWireDetail }>(14005),
  NoteGroupGet: command<Empty, { group_items: NoteWireGroup[] }>(14011),
  NoteGroupAdd: deed<{ group_name: string }, { group_item: NoteWireGroup }>(14012),
  NoteGroupDel: deed<{ group_id: number }, { retcode: number }>(14013),
  NoteGroupMod: change<NoteGroupModRequest, { group_item: NoteWireGroup }>(14014),
  MoveNoteToGroup: change<
    { note_ids: string[]; dst_group_id: number },
    NoteResultsAnswer & { dst_group_item: NoteWireGroup }
  >(14015),
  NoteRecycleGet: command<NoteListRequest, NoteTotals & { note_item_list: NoteWireItem[] }>(14016),
  NoteRecycleRestore: change<{ note_ids: string[] }, NoteRecycleAnswer>(14017),
  NoteRecycleClear: change<{ note_ids: string[] }, NoteRecycleAnswer>(14018),
  NotePageListGet: command<NoteListRequest, NoteTotals & { items: NoteWireItem[] }>(14031),
});

/** Any other kind of note is HTML. */
export const markdownNoteType = 6;

export interface NoteBasicInfo {
  note_id: string;
  note_title: string;
  note_summary: string;
  note_type: number;
  /** Of the first picture; "http://" or empty when there is none. */
  thumb_url: string;
  thumb_url_list?: string[];
  note_ctime: number;
  note_mtime: number;
  /** 1 is set. */
  star_flag: number;
  /** Of the body, lower-case hex. */
  note_md5: string;
  group_id: number;
  /** When a deleted note goes for good. */
  clear_time?: number;
}

export interface NoteWireItem {
  note_basic_info: NoteBasicInfo;
}

/** The body, under the name of its kind. */
export interface NoteBody {
  item_markdown?: { markdown_content: string };
  item_htmltext?: { note_html_content: string };
}

export type NoteWireDetail = NoteWireItem & NoteBody;

export interface NoteWireGroup {
  group_id: number;
  group_name: string;
  note_count: number;
  enable_user_oper: boolean;
  group_ctime: number;
  group_mtime: number;
}

export interface NoteListRequest {
  order_type: number;
  offset: number;
  count: number;
  /** 0: of all groups. */
  group_id: number;
}

interface NoteTotals {
  /** 1 on the last page. */
  finish_flag: 0 | 1;
  total_count: number;
}

export interface NoteAddRequest extends NoteBody {
  note_type: number;
  note_title: string;
  note_summary: string;
  group_id: number;
  thumb_url: string;
}

/** The answer to a save whose note isn't any more as its sender knows it. */
export const noteIsOther = 24410;

export interface NoteModifyRequest extends NoteAddRequest {
  note_id: string;
  local_mtime: number;
  /** The change time of the note that this one continues. Without it, whatever is there is replaced. */
  base_mtime?: number;
  /** The group that its sender knows it in: a move leaves the change time as it is. */
  base_group_id?: number;
}

export interface NoteModifyAnswer {
  note_mtime: number;
  /** Counts the changes of the note. */
  diff_version: number;
}

interface NoteAddAnswer extends NoteModifyAnswer {
  note_id: string;
  note_ctime: number;
}

interface NoteGroupModRequest {
  group_id: number;
  dst_group_name: string;
  src_group_name: string;
}

/** How it went for each note; 0 means done. */
export interface NoteResultsAnswer {
  ret_msg: { note_id: string; retcode: number }[];
}

interface NoteRecycleAnswer {
  rsp_item_list: { retcode: number; item: { note_basic_info: { note_id: string } } }[];
}
