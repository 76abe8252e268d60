import { harbelNote as commands, markdownNoteType, type NoteBody } from '../../common/wire/harbelNote';
import type { CloudClient } from './CloudClient';

interface NewNote {
  title?: string;
  group?: number;
  isMarkdown?: boolean;
}

/** The notes of one account, for tests: written elsewhere, or read to see what the service really has. */
export class NoteClient {
  constructor(readonly user: CloudClient) {}

  /** Answers the note's id. */
  async add(body: string, note: NewNote = {}): Promise<string> {
    return (await this.user.call(commands.NoteAdd, textOf(body, note))).note_id;
  }

  change = (note_id: string, body: string, note: NewNote = {}) =>
    this.user.call(commands.NoteModify, { note_id, ...textOf(body, note), local_mtime: 0 });

  async get(note_id: string, is_from_recycle = false) {
    const { item } = await this.user.call(commands.NoteDetail, { note_id, is_from_recycle });
    return { ...item.note_basic_info, body: bodyOf(item) };
  }

  /** Those of a group or of all, the last changed first. */
  async list(group_id = 0) {
    const all = { order_type: 0, offset: 0, count: 100, group_id };
    return (await this.user.call(commands.NotePageListGet, all)).items.map(item => item.note_basic_info);
  }

  async deleted() {
    const all = { order_type: 0, offset: 0, count: 100, group_id: 0 };
    const { note_item_list } = await this.user.call(commands.NoteRecycleGet, all);
    return note_item_list.map(item => item.note_basic_info);
  }

  remove = (...note_ids: string[]) => this.user.call(commands.NoteDelete, { note_ids });

  groups = async () => (await this.user.call(commands.NoteGroupGet, {})).group_items;

  addGroup = async (group_name: string) =>
    (await this.user.call(commands.NoteGroupAdd, { group_name })).group_item.group_id;
}

const textOf = (body: string, { title = '无标题', group = 0, isMarkdown = false }: NewNote) => ({
  note_type: isMarkdown ? markdownNoteType : 2,
  note_title: title,
  note_summary: '',
  ...(isMarkdown
    ? { item_markdown: { markdown_content: body } }
    : { item_htmltext: { note_html_content: body } }),
  group_id: group,
  thumb_url: 'http://',
});

const bodyOf = ({ item_markdown, item_htmltext }: NoteBody): string =>
  item_markdown?.markdown_content ?? item_htmltext!.note_html_content;
