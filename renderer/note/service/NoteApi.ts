import type { Loose } from '../../../common/wire/command';
import { harbelNote, type NoteWireItem } from '../../../common/wire/harbelNote';
import { needed } from '../../foundation/request/needed';
import type { RequestService } from '../../foundation/request/RequestService';
import type { NoteGroup, NoteItem } from '../records';
import { mapNoteGroup, mapNoteItem, noteBodyOf, noteContentOf } from './mapNotes';

export interface NoteListPage {
  items: NoteItem[];
  totalCount: number;
  finished: boolean;
}

/** What a save sends. */
export interface NoteText {
  noteType: number;
  title: string;
  summary: string;
  content: string;
  groupId: number;
}

/** How it went for each note; 0 means done. */
export type NoteResult = { noteId: string; retcode: number };

/** The commands of notes. */
export class NoteApi {
  constructor(private readonly request: Pick<RequestService, 'webapp'>) {}

  async listNotes(offset: number, count: number, groupId = 0): Promise<NoteListPage> {
    const data = { order_type: 0, offset, count, group_id: groupId };
    const { items, ...page } = await this.request.webapp({ ...harbelNote.NotePageListGet, data });
    return pageOf(page, items);
  }

  async getRecycle(offset: number, count: number): Promise<NoteListPage> {
    const data = { order_type: 0, offset, count, group_id: 0 };
    const { note_item_list, ...page } = await this.request.webapp({ ...harbelNote.NoteRecycleGet, data });
    return pageOf(page, note_item_list);
  }

  /** The note with its body. */
  async getDetail(noteId: string, isFromRecycle = false): Promise<NoteItem> {
    const data = { note_id: noteId, is_from_recycle: isFromRecycle };
    const { item } = await this.request.webapp({ ...harbelNote.NoteDetail, data });
    return { ...mapNoteItem(needed(item)), content: noteContentOf(needed(item)), contentFetched: true };
  }

  async addNote(text: NoteText): Promise<{ noteId: string; noteMtime: number }> {
    const made = await this.request.webapp({ ...harbelNote.NoteAdd, data: textFields(text) });
    return { noteId: needed(made.note_id), noteMtime: made.note_mtime ?? 0 };
  }

  async modifyNote(noteId: string, text: NoteText, localMtime: number): Promise<{ noteMtime: number }> {
    const data = { note_id: noteId, ...textFields(text), local_mtime: localMtime };
    const { note_mtime = 0 } = await this.request.webapp({ ...harbelNote.NoteModify, data });
    return { noteMtime: note_mtime };
  }

  /** Into the deleted notes. */
  async deleteNote(noteIds: string[]): Promise<NoteResult[]> {
    const data = { note_ids: noteIds };
    const { ret_msg } = await this.request.webapp({ ...harbelNote.NoteDelete, data });
    return resultsOf(ret_msg);
  }

  async moveNoteToGroup(noteIds: string[], groupId: number): Promise<NoteResult[]> {
    const data = { note_ids: noteIds, dst_group_id: groupId };
    const { ret_msg } = await this.request.webapp({ ...harbelNote.MoveNoteToGroup, data });
    return resultsOf(ret_msg);
  }

  async restoreNote(noteIds: string[]): Promise<NoteResult[]> {
    const data = { note_ids: noteIds };
    const { rsp_item_list } = await this.request.webapp({ ...harbelNote.NoteRecycleRestore, data });
    return recycleResultsOf(rsp_item_list);
  }

  /** Deletes for good. */
  async clearNote(noteIds: string[]): Promise<NoteResult[]> {
    const data = { note_ids: noteIds };
    const { rsp_item_list } = await this.request.webapp({ ...harbelNote.NoteRecycleClear, data });
    return recycleResultsOf(rsp_item_list);
  }

  async getGroups(): Promise<NoteGroup[]> {
    const { group_items = [] } = await this.request.webapp(harbelNote.NoteGroupGet);
    return group_items.map(mapNoteGroup);
  }

  async addGroup(groupName: string): Promise<NoteGroup> {
    const data = { group_name: groupName };
    const { group_item } = await this.request.webapp({ ...harbelNote.NoteGroupAdd, data });
    return mapNoteGroup(needed(group_item));
  }

  /** Answers the name that the service gave it. */
  async modifyGroup(groupId: number, newName: string, oldName: string): Promise<string | undefined> {
    const data = { group_id: groupId, dst_group_name: newName, src_group_name: oldName };
    const { group_item } = await this.request.webapp({ ...harbelNote.NoteGroupMod, data });
    return group_item?.group_name;
  }

  async deleteGroup(groupId: number): Promise<{ retcode: number }> {
    const { retcode = 0 } = await this.request.webapp({
      ...harbelNote.NoteGroupDel,
      data: { group_id: groupId },
    });
    return { retcode };
  }
}

const pageOf = (
  { finish_flag, total_count = 0 }: { finish_flag?: unknown; total_count?: number },
  items: Loose<NoteWireItem>[] = [],
): NoteListPage => ({
  items: items.map(mapNoteItem),
  totalCount: total_count,
  finished: Boolean(finish_flag),
});

const textFields = ({ noteType, title, summary, content, groupId }: NoteText) => ({
  note_type: noteType,
  note_title: title,
  note_summary: summary,
  ...noteBodyOf(noteType, content),
  group_id: groupId,
  thumb_url: 'http://',
});

const resultsOf = (results: Loose<{ note_id: string; retcode: number }>[] = []): NoteResult[] =>
  results.map(({ note_id = '', retcode = 0 }) => ({ noteId: note_id, retcode }));

const recycleResultsOf = (
  results: Loose<{ retcode: number; item: { note_basic_info: { note_id: string } } }>[] = [],
): NoteResult[] =>
  results.map(({ retcode = 0, item }) => ({ noteId: item?.note_basic_info?.note_id ?? '', retcode }));
