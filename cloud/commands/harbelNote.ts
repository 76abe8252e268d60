import {
  type harbelNote,
  markdownNoteType,
  type NoteAddRequest,
  type NoteBasicInfo,
  type NoteBody,
  type NoteListRequest,
  type NoteWireGroup,
  noteIsOther,
} from '../../common/wire/harbelNote';
import type { Cloud } from '../Cloud';
import { notePictureAddress } from '../contents/notePictures';
import { natural, text, whole } from '../fields';
import { Refusal } from '../refusal';
import type { NoteGroup } from '../store/NoteGroupTable';
import type { Note, NoteText } from '../store/NoteTable';
import { attempt } from './attempt';
import type { Rows } from './row';

export const noteRows: Rows<typeof harbelNote> = {
  NoteAdd({ uid }, data, { store }, source) {
    const type = natural(data.note_type);
    const { id, created, modified, version } = store.notes.add(uid, type, textOf(type, data));
    store.activity.recordNote(uid, 'create', source, id);
    return { note_id: id, note_ctime: created, note_mtime: modified, diff_version: version };
  },

  NoteModify({ uid }, data, { store }, source) {
    const { id, type, modified: known, group_id } = store.notes.get(uid, text(data.note_id));
    const { base_mtime = known, base_group_id = group_id } = data;
    // It was held up on its way, or two have saved at once.
    if (base_mtime !== known || base_group_id !== group_id) throw new Refusal(noteIsOther);
    const { modified, version } = store.notes.change(uid, id, textOf(type, data));
    store.activity.recordNote(uid, 'edit', source, id);
    return { note_mtime: modified, diff_version: version };
  },

  NoteDetail({ uid }, { note_id, is_from_recycle }, cloud) {
    const { notes } = cloud.store;
    const note = notes.get(uid, text(note_id), is_from_recycle === true);
    return { item: { note_basic_info: basicInfo(note, cloud), ...bodyOf(note.type, notes.body(note.id)!) } };
  },

  NotePageListGet({ uid }, data, cloud) {
    const { start, count } = placeOf(data);
    const { notes, total } = cloud.store.notes.list(uid, natural(data.group_id), start, count);
    return { ...totals(start + notes.length, total), items: notes.map(note => itemOf(note, cloud)) };
  },

  NoteRecycleGet({ uid }, data, cloud) {
    const { start, count } = placeOf(data);
    const { notes, total } = cloud.store.notes.deleted(uid, start, count);
    return { ...totals(start + notes.length, total), note_item_list: notes.map(note => itemOf(note, cloud)) };
  },

  NoteDelete: ({ uid }, { note_ids }, cloud) => ({
    ret_msg: each(note_ids, cloud, id => cloud.store.notes.remove(uid, id)),
  }),
  NoteRecycleRestore: ({ uid }, { note_ids }, cloud) =>
    recycleAnswer(each(note_ids, cloud, id => cloud.store.notes.restore(uid, id))),
  NoteRecycleClear: ({ uid }, { note_ids }, cloud) =>
    recycleAnswer(each(note_ids, cloud, id => cloud.store.notes.clear(uid, id))),

  MoveNoteToGroup({ uid }, { note_ids, dst_group_id }, cloud) {
    const { notes, noteGroups } = cloud.store;
    const group = noteGroups.get(uid, natural(dst_group_id)).id;
    const ret_msg = each(note_ids, cloud, id => notes.move(uid, id, group));
    return { ret_msg, dst_group_item: groupItem(noteGroups.get(uid, group)) };
  },

  NoteGroupGet: ({ uid }, _, { store }) => ({ group_items: store.noteGroups.of(uid).map(groupItem) }),
  NoteGroupAdd: ({ uid }, { group_name }, { store }) => ({
    group_item: groupItem(store.noteGroups.add(uid, text(group_name))),
  }),
  NoteGroupMod: ({ uid }, { group_id, dst_group_name }, { store }) => ({
    group_item: groupItem(store.noteGroups.rename(uid, natural(group_id), text(dst_group_name))),
  }),
  NoteGroupDel({ uid }, { group_id }, { store }) {
    store.noteGroups.drop(uid, natural(group_id));
    return { retcode: 0 };
  },
};

/** A request without a body is malformed: it would empty the note. */
const textOf = (
  type: number,
  { note_title, group_id, item_markdown, item_htmltext }: NoteAddRequest,
): NoteText => ({
  title: text(note_title),
  group: natural(group_id),
  body: text(type === markdownNoteType ? item_markdown?.markdown_content : item_htmltext?.note_html_content),
});

const bodyOf = (type: number, body: string): NoteBody =>
  type === markdownNoteType
    ? { item_markdown: { markdown_content: body } }
    : { item_htmltext: { note_html_content: body } };

export const basicInfo = (note: Note, cloud: Cloud): NoteBasicInfo => ({
  note_id: note.id,
  note_title: note.title,
  note_summary: note.summary,
  note_type: note.type,
  thumb_url: notePictureAddress(note, cloud),
  note_ctime: note.created,
  note_mtime: note.modified,
  star_flag: 0,
  note_md5: note.md5,
  group_id: note.group_id,
  ...(note.expires !== null && { clear_time: note.expires }),
});

const itemOf = (note: Note, cloud: Cloud) => ({ note_basic_info: basicInfo(note, cloud) });

const groupItem = ({ id, uid, name, notes, created, modified }: NoteGroup): NoteWireGroup => ({
  group_id: id,
  group_name: name,
  note_count: notes,
  enable_user_oper: uid !== null,
  group_ctime: created,
  group_mtime: modified,
});

const placeOf = ({ offset, count }: NoteListRequest) => ({
  start: natural(offset),
  count: whole(count, { from: 1, to: 100, or: 20 }),
});

const totals = (end: number, total: number) => ({
  finish_flag: end >= total ? (1 as const) : (0 as const),
  total_count: total,
});

/** Each note fails by itself. */
function each(ids: string[], cloud: Cloud, work: (id: string) => void) {
  if (!Array.isArray(ids)) throw new Refusal(199004);
  if (ids.length > cloud.control.limits.batch) throw new Refusal(1086);
  return ids.map(id => {
    const { retcode } = attempt(id, cloud, () => {
      work(text(id));
      return {};
    });
    return { note_id: id, retcode };
  });
}

const recycleAnswer = (results: ReturnType<typeof each>) => ({
  rsp_item_list: results.map(({ note_id, retcode }) => ({ retcode, item: { note_basic_info: { note_id } } })),
});
