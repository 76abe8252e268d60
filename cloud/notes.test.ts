import { createHash } from 'node:crypto';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { harbelNote as commands } from '../common/wire/harbelNote';
import { NoteClient } from './client/NoteClient';
import { noteText } from './store/noteBody';
import { demo, ordinary, startTestCloud, type TestCloud } from './testCloud';

let cloud: TestCloud;
beforeAll(async () => {
  cloud = await startTestCloud();
});
afterAll(() => cloud.stop());

const notesOf = async (account?: number) => new NoteClient(await cloud.user(account));
const day = 24 * 60 * 60 * 1000;

test('a note comes back as it was written, and its list entry tells what is in it', async () => {
  const notes = await notesOf();
  const picture = await sharp({ create: { width: 400, height: 300, channels: 3, background: 'red' } })
    .png()
    .toBuffer();
  const body = `<p>R&amp;D&nbsp;<b>Ber</b>icht</p><p><img src="data:image/png;base64,${picture.toString('base64')}"></p>`;
  const id = await notes.add(body, { title: '报告' });
  const [listed] = await notes.list();
  const { body: kept, ...told } = await notes.get(id);
  expect(kept).toBe(body);
  expect(told).toEqual(listed);
  expect(listed).toMatchObject({
    note_title: '报告',
    note_summary: 'R&D Bericht',
    note_md5: createHash('md5').update(body).digest('hex'),
  });
  const thumb = await notes.user.ask(listed!.thumb_url);
  expect(await sharp(thumb.bytes).metadata()).toMatchObject({ format: 'webp', width: 256, height: 192 });

  const changed = await notes.change(id, 'data:image/png;base64,AAAA');
  expect(changed.diff_version).toBe(2);
  expect(changed.note_mtime).toBeGreaterThan(told.note_mtime);
  expect((await notes.user.ask(listed!.thumb_url)).status).toBe(404);
  expect((await notes.user.ask((await notes.list())[0]!.thumb_url)).status).toBe(404);
});

test.each([
  [2, '<h1>a</h1><ol><li data-list="bullet">b</li></ol>c<br>d', 'a b c d'],
  [2, '<p title="x">a<!-- <b> --><script>alert("</p>")</script>b</p>', 'ab'],
  [2, '&#20320;&#x597D; &lt;p&gt; &unknown; 1 < 2', '你好 <p> &unknown; 1 < 2'],
  [2, `<script>${'<script>'.repeat(200_000)}`, ''],
  [2, '<'.repeat(200_000), '<'.repeat(200_000)],
  [6, '# a\r\n\r\n![b](data:image/png;base64,AA==) [c](https://d.example) <e>', '# a b c <e>'],
])('note %#: only its words are searched and summed up', (type, body, text) => {
  expect(noteText(type, body)).toBe(text);
});

test('notes are deleted, come back into their group, and go for good', async () => {
  const notes = await notesOf();
  const { user } = notes;
  const group = await notes.addGroup('诗');
  const ids = [await notes.add('a', { group }), await notes.add('b', { group }), await notes.add('c')];
  const [a = '', b = '', c = ''] = ids;
  const removed = await notes.remove(a, b, 'unknown', c);
  expect(removed.ret_msg.map(({ retcode }) => retcode)).toEqual([0, 0, 1020, 0]);
  for (const work of [notes.get(a), notes.change(a, 'x')]) await expect(work).rejects.toThrow('1020');
  expect((await notes.get(a, true)).body).toBe('a');
  const deleted = await notes.deleted();
  expect(deleted.map(note => note.note_id)).toEqual([c, b, a]);
  expect(Math.round((deleted[0]!.clear_time! - Date.now()) / day)).toBe(7);

  await user.call(commands.NoteRecycleRestore, { note_ids: [a] });
  await user.call(commands.NoteGroupDel, { group_id: group });
  await user.call(commands.NoteRecycleRestore, { note_ids: [b] });
  const { rsp_item_list } = await user.call(commands.NoteRecycleClear, { note_ids: [c, b] });
  expect(rsp_item_list.map(({ retcode }) => retcode)).toEqual([0, 1020]);
  const [ungrouped] = await notes.groups();
  expect(ungrouped).toMatchObject({ group_name: '未分组', note_count: 2 });
  expect((await notes.list(ungrouped!.group_id)).map(note => note.note_id)).toEqual([b, a]);
  expect(await notes.deleted()).toEqual([]);

  await notes.remove(a);
  await user.control('PUT', 'clock', { aheadMs: 8 * day });
  expect(await notes.deleted()).toEqual([]);
  await expect(notes.get(a, true)).rejects.toThrow('1020');
  await user.control('POST', 'reset');
});

test('a move leaves the change time, a save takes the group along', async () => {
  const notes = await notesOf();
  const group = await notes.addGroup('诗');
  const id = await notes.add('a', { group: 987654 });
  const before = await notes.get(id);
  const move = (dst_group_id: number) =>
    notes.user.call(commands.MoveNoteToGroup, { note_ids: [id], dst_group_id });
  expect((await move(group)).dst_group_item).toMatchObject({ group_name: '诗', note_count: 1 });
  expect(await notes.get(id)).toEqual({ ...before, group_id: group });
  await expect(move(987654)).rejects.toThrow('1020');
  await notes.change(id, 'b');
  expect((await notes.get(id)).group_id).toBe(before.group_id);
});

test('groups have names of their own, and some are fixed', async () => {
  const notes = await notesOf();
  const id = await notes.addGroup('诗');
  const rename = (group_id: number, dst_group_name: string) =>
    notes.user.call(commands.NoteGroupMod, { group_id, dst_group_name, src_group_name: '' });
  const fixed = (await notes.groups()).find(group => !group.enable_user_oper)!;
  for (const [work, code] of [
    [notes.addGroup('诗'), 1051],
    [notes.addGroup(fixed.group_name), 1051],
    [notes.addGroup('最近删除'), 1051],
    [notes.addGroup('诗'.repeat(256)), 1080],
    [rename(fixed.group_id, '画'), 1020],
    [notes.user.call(commands.NoteGroupDel, { group_id: fixed.group_id }), 1020],
  ] as const) {
    await expect(work).rejects.toThrow(`${code}`);
  }
  await rename(id, '诗');
  await rename(id, '画');
  expect((await notes.groups()).map(group => group.group_name)).toEqual([
    '未分组',
    '名片夹',
    '收藏文章',
    '画',
  ]);
});

test('nobody reaches the notes and groups of others', async () => {
  const [mine, theirs] = [await notesOf(), await notesOf(ordinary)];
  const [id, group] = [await mine.add('a'), await mine.addGroup('诗')];
  await expect(theirs.get(id)).rejects.toThrow('1020');
  await expect(theirs.change(id, 'b')).rejects.toThrow('1020');
  expect((await theirs.remove(id)).ret_msg[0]!.retcode).toBe(1020);
  const placed = await theirs.add('b', { group });
  expect((await theirs.get(placed)).group_id).toBe(1);
  expect((await mine.list()).map(note => note.note_id)).toEqual([id]);
});

test('the first account has forty notes in four groups, and three deleted ones', async () => {
  const notes = await notesOf(demo);
  const all = await notes.list();
  const counts = (await notes.groups()).map(group => group.note_count).filter(Boolean);
  expect([all.length, counts.length, (await notes.deleted()).length]).toEqual([40, 4, 3]);
  expect(new Set(all.map(note => note.note_mtime)).size).toBe(40);
});

test('a text above 16 MiB is refused, however long the request is', async () => {
  const notes = await notesOf();
  const id = await notes.add('a');
  await expect(notes.change(id, 'b'.repeat(16 * 1024 * 1024 + 1))).rejects.toThrow('1029');
  expect((await notes.get(id)).body).toBe('a');
  const request = { method: 'POST', body: Buffer.alloc(25 * 1024 * 1024) };
  const { body } = await notes.user.ask('/webapp/json/harbelNote/NoteModify', request);
  expect(JSON.parse(body).data.rsp_header.retcode).toBe(1029);
});
