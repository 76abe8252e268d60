import type { Loose } from '../../../common/wire/command';
import { harbelNote, type NoteWireItem, noteIsOther } from '../../../common/wire/harbelNote';
import { md5Hex } from '../../foundation/crypto/digests';
import { mapServerError, RequestProtocolError } from '../../foundation/errors';
import { needed } from '../../foundation/request/needed';
import type { RequestService } from '../../foundation/request/RequestService';
import { NoteTooLongError } from '../errors';
import { notePageSize } from '../noteSlice';
import type { NoteGroup, NoteItem } from '../records';
import { mapNoteGroup, mapNoteItem, noteBodyOf, noteContentOf } from './mapNotes';

const noSuchNote = 1020;
const tooLong = 1029;

/** Only notes are refused with these codes. The service doesn't say which of them stands for what. */
const isOfNotes = (code = 0) => code >= 24403 && code <= 24460;

const codeOf = (error: unknown) => (error instanceof RequestProtocolError ? error.ret : undefined);

export const isRefusedAsNote = (error: unknown): boolean => isOfNotes(codeOf(error));

/** The service doesn't show it there. It may have gone. */
export const isUnknownNote = (error: unknown): boolean =>
  codeOf(error) === noSuchNote || isRefusedAsNote(error);

/** Somebody else has saved it since the client has looked. */
export const isOther = (error: unknown): boolean =>
  error instanceof RequestProtocolError && error.ret === noteIsOther;

/** The service's own words for it speak of files. */
function explainTooLong(error: unknown): never {
  throw error instanceof RequestProtocolError && error.ret === tooLong ? new NoteTooLongError(error) : error;
}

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

/** In milliseconds: what is to travel on a slow line gets a second for each 50 KB beyond the usual time. */
const usualTime = 15_000;
const timeFor = (length: number) => usualTime + Math.ceil(length / 50);
const unknownLength = 5_000_000;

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

  /** The note with its body, which may take its time when it is long. */
  async getDetail(noteId: string, { isFromRecycle = false, length = unknownLength } = {}): Promise<NoteItem> {
    const data = { note_id: noteId, is_from_recycle: isFromRecycle };
    const timeoutMs = timeFor(length);
    const { item } = await this.request.webapp({ ...harbelNote.NoteDetail, data, timeoutMs });
    const note = mapNoteItem(needed(item));
    const content = noteContentOf(needed(item));
    return { ...note, content, contentFetched: true, md5: note.md5 || md5Hex(content) };
  }

  /** Whether that was refused since the service doesn't have the note any more, or only among the deleted ones. */
  isGone(noteId: string, error: unknown): Promise<boolean> {
    return this.isGoneBy(codeOf(error), noteId);
  }

  async addNote(text: NoteText): Promise<{ noteId: string; noteMtime: number }> {
    const timeoutMs = timeFor(text.content.length);
    const data = textFields(text);
    const made = await this.request.webapp({ ...harbelNote.NoteAdd, data, timeoutMs }).catch(explainTooLong);
    return { noteId: needed(made.note_id), noteMtime: made.note_mtime ?? 0 };
  }

  async modifyNote(
    noteId: string,
    text: NoteText,
    { localMtime, baseMtime, baseGroupId }: { localMtime: number; baseMtime?: number; baseGroupId?: number },
  ): Promise<{ noteMtime: number }> {
    const base = { base_mtime: baseMtime, base_group_id: baseGroupId };
    const data = { note_id: noteId, ...textFields(text), local_mtime: localMtime, ...base };
    const timeoutMs = timeFor(text.content.length);
    const { note_mtime = 0 } = await this.request
      .webapp({ ...harbelNote.NoteModify, data, timeoutMs })
      .catch(explainTooLong);
    return { noteMtime: note_mtime };
  }

  /** Into the deleted notes, unless it has gone already: elsewhere, or by an earlier call whose answer got lost. */
  async deleteNote(noteId: string): Promise<void> {
    const data = { note_ids: [noteId] };
    const { ret_msg = [] } = await this.request.webapp({ ...harbelNote.NoteDelete, data });
    const refused = ret_msg.find(({ retcode }) => retcode);
    if (refused && !(await this.isGoneBy(refused.retcode, noteId))) refuseAny(ret_msg);
  }

  async moveNoteToGroup(noteId: string, groupId: number): Promise<void> {
    const data = { note_ids: [noteId], dst_group_id: groupId };
    const { ret_msg } = await this.request.webapp({ ...harbelNote.MoveNoteToGroup, data });
    refuseAny(ret_msg);
  }

  async restoreNote(noteId: string): Promise<void> {
    const data = { note_ids: [noteId] };
    const { rsp_item_list = [] } = await this.request.webapp({ ...harbelNote.NoteRecycleRestore, data });
    // An earlier call may have done it, and the answer got lost.
    const isDone = rsp_item_list.some(isMissing) && (await this.isThere(noteId));
    if (!isDone) refuseAny(rsp_item_list);
  }

  /** Deletes for good. */
  async clearNote(noteId: string): Promise<void> {
    const data = { note_ids: [noteId] };
    const { rsp_item_list = [] } = await this.request.webapp({ ...harbelNote.NoteRecycleClear, data });
    const isDone =
      rsp_item_list.some(isMissing) &&
      !(await this.isThere(noteId, { isFromRecycle: true })) &&
      !(await this.isThere(noteId));
    if (!isDone) refuseAny(rsp_item_list);
  }

  /** Among the others, or among the deleted ones. */
  private async isThere(noteId: string, { isFromRecycle = false } = {}): Promise<boolean> {
    try {
      await this.getDetail(noteId, { isFromRecycle });
      return true;
    } catch (error) {
      if (isUnknownNote(error)) return false;
      throw error;
    }
  }

  private async isGoneBy(code: number | undefined, noteId: string): Promise<boolean> {
    if (!isOfNotes(code)) return code === noSuchNote;
    if (await this.isThere(noteId)) return false;
    // One that was deleted for good is neither there nor listed; one that can't be read for another reason is listed.
    return (await this.isThere(noteId, { isFromRecycle: true })) || !(await this.isListed(noteId));
  }

  private async isListed(noteId: string): Promise<boolean> {
    for (let offset = 0; ; ) {
      const { items, finished } = await this.listNotes(offset, notePageSize);
      if (items.some(({ serverId }) => serverId === noteId)) return true;
      if (finished || !items.length) return false;
      offset += items.length;
    }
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

  async deleteGroup(groupId: number): Promise<void> {
    const data = { group_id: groupId };
    refuseAny([await this.request.webapp({ ...harbelNote.NoteGroupDel, data })]);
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

/** The service takes a command as a whole and says for each thing in it whether that was done. */
const isMissing = ({ retcode }: { retcode?: number }) => retcode === noSuchNote || isOfNotes(retcode);

function refuseAny(results: { retcode?: number }[] = []): void {
  const refused = results.find(({ retcode }) => retcode);
  if (refused) throw new Error(mapServerError(refused.retcode).message);
}
