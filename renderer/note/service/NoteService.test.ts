import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { openTestNotes, type TestDevice, type TestNotes, type Weather } from '../../../e2e/testNotes';

let notes: TestNotes;
beforeEach(() => {
  vi.useFakeTimers({ now: Date.parse('2026-01-01') });
  notes = openTestNotes();
});
afterEach(() => {
  notes.close();
  vi.useRealTimers();
});

const pass = (seconds: number) => vi.advanceTimersByTimeAsync(1000 * seconds);
const body = (text: string) => `<p>${text}</p>`;

/** Writes letter by letter, ten a second. */
async function write({ page }: TestDevice, id: string, text: string) {
  for (let length = 1; length <= text.length; length++) {
    page.service.updateNote(id, { content: body(text.slice(0, length)) });
    await pass(0.1);
  }
}

/** A client that shows all notes, with the first one open. */
async function openList(device = notes.device()) {
  void device.page.service.lists.load().catch(() => {});
  await pass(1);
  const [first] = device.page.state().notes;
  if (first) await open(device, first.noteId);
  return device;
}

async function open(device: TestDevice, id: string) {
  device.page.service.selectNote(id);
  void device.page.service.lists.loadDetail(id);
  await pass(0.1);
}

const busy: Weather = { refusedWith: 190044 };
const offline: Weather = { lost: 'request' };

/** The next such command has this weather, all others the usual one. */
function once(command: string, weather: Weather) {
  let isOver = false;
  notes.weather = name => {
    if (isOver || name !== command) return {};
    isOver = true;
    return weather;
  };
}

test('a note is saved a while after the last letter, and says so', async () => {
  const device = await openList();
  const { service, state } = device.page;
  const { key } = service.createNote('richtext');
  expect(state().notes[0]).toMatchObject({ dirty: false, title: '无标题笔记' });
  await write(device, key, 'Milk and bread');
  expect(state().notes[0]).toMatchObject({ dirty: true, content: body('Milk and b') });
  expect(notes.bodies()).toEqual([]);
  await pass(1.6);
  expect(notes.list()).toMatchObject([{ title: 'Milk and bread' }]);
  const { id } = notes.list()[0]!;
  expect(state()).toMatchObject({
    notes: [{ key, noteId: id, serverId: id, dirty: false, content: body('Milk and bread') }],
    totalCount: 1,
  });
});

test('the last words that an editor tells while the page goes are kept', async () => {
  const device = await openList();
  const { service } = device.page;
  const { key } = service.createNote('richtext');
  service.updateNote(key, { content: body('last') });
  service.leave();
  service.updateNote(key, { content: body('last words') });
  device.kill();
  device.start();
  void device.page.service.saveLeftOver();
  await pass(1);
  expect(notes.bodies()).toEqual([body('last words')]);
});

test('whoever starts without the service finds what was written without it, and writes on', async () => {
  const id = notes.add('a');
  const device = await openList();
  notes.weather = () => offline;
  device.page.service.updateNote(id, { content: 'a b' });
  device.page.service.updateNote(device.page.service.createNote('markdown').key, { content: 'new' });
  device.quit();
  device.start();
  await openList(device);
  const { service, state } = device.page;
  expect(state()).toMatchObject({ notes: [{ content: 'new' }, { noteId: id, content: 'a b' }] });
  service.updateNote(id, { content: 'a b c' });
  notes.weather = () => ({});
  void service.saveLeftOver();
  void service.lists.load();
  await pass(1);
  expect(notes.bodies().toSorted()).toEqual(['a b c', 'new']);
  expect(state()).toMatchObject({ notes: [{}, {}], totalCount: 2 });
});

test('a word is kept as soon as it is written, and the note is called after it, whenever the client is killed', async () => {
  const device = await openList();
  const { key } = device.page.service.createNote('markdown');
  device.page.service.updateNote(key, { content: 'Milk' });
  await pass(0.31);
  device.page.service.updateNote(key, { content: 'Milk and bread' });
  await pass(0.02);
  device.kill();
  device.start();
  void device.page.service.saveLeftOver();
  await pass(1);
  expect(notes.list()).toMatchObject([{ title: 'Milk and bread' }]);
});

/** Each ends with one note on the service that has the last text. */
test.each<{ when: string; work: (device: TestDevice, id: string) => unknown; seconds?: number }>([
  { when: 'nothing is in the way', work: () => {} },
  {
    when: 'more is written while it is first saved',
    async work(device, id) {
      once('NoteAdd', { delayMs: 5000 });
      await pass(3);
      await write(device, id, 'last text');
    },
  },
  {
    when: 'the answer to the first save gets lost',
    work: () => once('NoteAdd', { delayMs: 100, lost: 'answer' }),
  },
  {
    when: 'the answer to the first save gets lost, and more is written',
    async work(device, id) {
      once('NoteAdd', { lost: 'answer' });
      await pass(2);
      await write(device, id, 'last text');
    },
  },
  {
    when: 'the first save comes after it was repeated, and more is written',
    async work(device, id) {
      once('NoteAdd', { lateMs: 25_000 });
      await pass(10);
      await write(device, id, 'last text');
    },
    seconds: 400,
  },
  {
    when: 'the client is killed before the answer to the first save',
    async work(device, id) {
      once('NoteAdd', { delayMs: 5000 });
      await write(device, id, 'last text');
      await pass(4.4);
      device.kill();
      device.start();
      setTimeout(() => void device.page.service.saveLeftOver(), 5000);
    },
  },
  {
    when: 'the client is quit in the middle of a word',
    work(device) {
      device.quit();
      device.start();
      setTimeout(() => void device.page.service.saveLeftOver(), 5000);
    },
  },
  {
    when: 'the service is busy for a minute',
    async work() {
      notes.weather = () => busy;
      await pass(60);
      notes.weather = () => ({});
    },
    seconds: 61,
  },
  {
    when: 'there is no network for an hour',
    async work({ network }) {
      notes.weather = () => offline;
      await pass(3600);
      notes.weather = () => ({});
      network.updateStatus('offline');
      network.updateStatus('online');
    },
    seconds: 1,
  },
  {
    when: 'the list is loaded anew and another group is looked at',
    async work({ page: { service } }) {
      void service.lists.load();
      await pass(0.01);
      void service.lists.switchGroup(2);
      await pass(0.01);
      void service.lists.switchGroup(-1);
    },
  },
])('what was written last is in one note when $when', async ({ work, seconds = 12 }) => {
  const device = await openList();
  const { key } = device.page.service.createNote('richtext');
  await write(device, key, 'last tex');
  device.page.service.updateNote(key, { content: body('last text') });
  await work(device, key);
  await pass(seconds);
  expect(notes.bodies()).toEqual([body('last text')]);
  const { service, state } = device.page;
  void service.lists.switchGroup(0);
  await pass(1);
  expect(state().notes).toMatchObject([{ title: 'last text', dirty: false }]);
  const { calls } = notes;
  calls.length = 0;
  await pass(100);
  expect(calls).toEqual([]);
});

/** A has the note open for a minute, then somebody else does something with it, and A writes on. */
test.each<{
  there: string;
  elsewhere: (id: string) => void;
  bodies: string[];
  calls: string[];
  told?: string;
}>([
  { there: 'the same', elsewhere: () => {}, bodies: ['OLD A'], calls: ['NoteDetail', 'NoteModify'] },
  {
    there: 'just our text',
    elsewhere: id => notes.change(id, 'OLD A', 'OLD A'),
    bodies: ['OLD A'],
    calls: ['NoteDetail'],
  },
  {
    there: 'another title',
    elsewhere: id => notes.change(id, 'OLD', 'B'),
    bodies: ['OLD A'],
    calls: ['NoteDetail', 'NoteModify'],
  },
  {
    there: 'another text',
    elsewhere: id => notes.change(id, 'OLD B'),
    bodies: ['OLD A', 'OLD B'],
    calls: ['NoteDetail', 'NoteAdd', 'NoteGroupGet', 'NotePageListGet', 'NotePageListGet'],
    told: '笔记「OLD A」在别处也有修改，已另存为新笔记',
  },
  {
    there: 'nothing',
    elsewhere: id => notes.remove(id),
    bodies: ['OLD A'],
    calls: ['NoteDetail', 'NoteAdd', 'NoteGroupGet'],
  },
  {
    there: 'nothing, and another code for it',
    elsewhere(id) {
      notes.remove(id);
      once('NoteDetail', { refusedWith: 24404 });
    },
    bodies: ['OLD A'],
    calls: ['NoteDetail', 'NoteDetail', 'NoteDetail', 'NoteAdd', 'NoteGroupGet'],
  },
  {
    there: 'nothing, also among the deleted ones, and another code for it',
    elsewhere(id) {
      notes.remove(id);
      notes.clear(id);
      notes.goneCode = 24404;
    },
    bodies: ['OLD A'],
    calls: ['NoteDetail', 'NoteDetail', 'NoteDetail', 'NotePageListGet', 'NoteAdd', 'NoteGroupGet'],
  },
])('when the service has $there, it has $bodies in the end', async ({ elsewhere, bodies, calls, told }) => {
  const id = notes.add('OLD');
  const device = await openList();
  await pass(60);
  elsewhere(id);
  notes.calls.length = 0;
  device.page.service.updateNote(id, { content: 'OLD A' });
  await pass(3);
  expect(notes.bodies()).toEqual(bodies);
  expect(notes.calls.toSorted()).toEqual(calls.toSorted());
  expect(device.told).toEqual(told ? [told] : []);
  const { state, service } = device.page;
  expect(state().notes).toHaveLength(bodies.length);

  // The next letter finds nothing new there.
  notes.calls.length = 0;
  service.updateNote(state().selectedNoteId!, { content: 'OLD A!' });
  await pass(3);
  expect(notes.calls).toEqual(['NoteDetail', 'NoteModify']);
  expect(device.told).toHaveLength(told ? 1 : 0);
});

test('what somebody else writes is kept while one writes on and on', async () => {
  const id = notes.add('OLD');
  const { page } = await openList();
  page.service.updateNote(id, { content: 'OLD A' });
  await pass(3);
  notes.change(id, 'OLD B');
  page.service.updateNote(id, { content: 'OLD A and on' });
  await pass(3);
  expect(notes.bodies().toSorted()).toEqual(['OLD A and on', 'OLD B']);
});

test('what was written elsewhere stays, and what was written here becomes one note, however many tries it takes', async () => {
  const id = notes.add('OLD');
  const device = await openList();
  await pass(60);
  notes.change(id, 'OLD B');
  notes.weather = name => (name === 'NoteAdd' ? { lost: 'answer' } : {});
  device.page.service.updateNote(id, { content: 'OLD A' });
  await pass(4);
  expect(notes.bodies()).toEqual(['OLD A', 'OLD B']);
  device.quit();
  notes.weather = () => ({});
  device.start();
  void device.page.service.saveLeftOver();
  await pass(1);
  expect(notes.bodies()).toEqual(['OLD A', 'OLD B']);
});

test('a text that somebody else has written on in before its save was answered stays one note', async () => {
  const id = notes.add('a');
  const device = await openList();
  once('NoteModify', { lost: 'answer' });
  device.page.service.updateNote(id, { content: 'a b' });
  await pass(2);
  notes.change(id, 'a b c');
  await pass(10);
  expect(notes.bodies()).toEqual(['a b c']);
  void device.page.service.lists.loadDetail(id);
  await pass(1);
  expect(device.page.state().notes).toMatchObject([{ content: 'a b c', dirty: false }]);
});

test('a title that was given here stays, though somebody else has written on before the save of the text was answered', async () => {
  const id = notes.add('a');
  const { service } = (await openList()).page;
  once('NoteModify', { lost: 'answer' });
  service.updateNote(id, { content: 'a b' });
  await pass(2);
  service.updateNote(id, { title: 'new' });
  notes.change(id, 'a b c');
  await pass(10);
  expect(notes.list()).toMatchObject([{ title: 'new' }]);
  expect(notes.bodies()).toEqual(['a b c']);
});

test.each([
  { what: 'text', changes: { content: 'a b' } },
  { what: 'very long text', changes: { content: `a b\n${'a'.repeat(500_000)}` } },
  { what: 'title', changes: { title: 'ours' } },
  { what: 'new note', changes: { content: 'a b' }, isNew: true },
])(
  'a title that somebody else gives stays, though the save of a $what was never answered',
  async ({ changes, isNew }) => {
    const id = notes.add('a');
    const { service, state } = (await openList()).page;
    once(isNew ? 'NoteAdd' : 'NoteModify', { lost: 'answer' });
    service.updateNote(isNew ? service.createNote('markdown').key : id, changes);
    await pass(2);
    const [saved] = notes.list();
    notes.change(saved!.id, notes.bodyOf(saved!.id), 'theirs');
    await pass(10);
    expect(notes.list()[0]).toMatchObject({ id: saved!.id, title: 'theirs' });
    expect(state().notes[0]).toMatchObject({ title: 'theirs', dirty: false });
  },
);

test.each([
  { when: 'the save of a long one gets lost', rest: 'a'.repeat(500_000), weathers: [{}, offline] },
  { when: 'an earlier save comes after it', rest: '', weathers: [{ lateMs: 12_000 }, offline] },
])('a note is called after its new first line, though $when', async ({ rest, weathers }) => {
  const id = notes.add(`a\n${rest}`, 'a');
  const { service } = (await openList()).page;
  const left = [...weathers];
  notes.weather = name => (name === 'NoteModify' && left.shift()) || {};
  for (const title of ['a b', 'a b c']) {
    service.updateNote(id, { content: `${title}\n${rest}` });
    await pass(3);
  }
  await pass(60);
  expect(notes.list()).toMatchObject([{ title: 'a b c' }]);
});

test('words that somebody else takes out stay out, though the save before them was never answered', async () => {
  const id = notes.add('a');
  const { service } = (await openList()).page;
  once('NoteModify', { lost: 'answer' });
  service.updateNote(id, { content: 'a b' });
  await pass(2);
  service.updateNote(id, { content: 'a b c' });
  await pass(10);
  expect(notes.bodies()).toEqual(['a b c']);
  notes.change(id, 'a b');
  await pass(600);
  expect(notes.bodies()).toEqual(['a b']);
});

test('words that were taken out here stay out, though the save got lost and somebody else has written on', async () => {
  const id = notes.add('a b');
  const { service } = (await openList()).page;
  once('NoteModify', { lost: 'request' });
  service.updateNote(id, { content: 'a' }, 'a b');
  await pass(2);
  notes.change(id, 'a b c');
  await pass(10);
  expect(notes.bodies().toSorted()).toEqual(['a', 'a b c']);
});

test.each([
  { when: 'is refused', weather: busy },
  { when: 'gets no answer', weather: { lost: 'answer' } as const },
])("a new title that $when first takes nobody else's words along", async ({ weather }) => {
  const id = notes.add('OLD');
  const { service } = (await openList()).page;
  notes.change(id, 'OLD B');
  once('NoteModify', weather);
  service.updateNote(id, { title: 'new' });
  await pass(2);
  service.updateNote(id, { content: 'OLD A' }, 'OLD');
  await pass(10);
  expect(notes.bodies().toSorted()).toEqual(['OLD A', 'OLD B']);
});

test('a note that was deleted elsewhere can be restored beside the one that goes on with it here', async () => {
  const id = notes.add('OLD');
  const device = await openList();
  const { service, state } = device.page;
  notes.change(id, 'OLD B');
  notes.remove(id);
  service.updateNote(id, { content: 'OLD A' }, 'OLD');
  await pass(3);
  void service.lists.switchGroup(-1);
  await pass(1);
  await open(device, id);
  expect(state().notes).toMatchObject([{ noteId: id, content: 'OLD B' }]);
  void service.restoreNote(id);
  await pass(1);
  expect(notes.bodies().toSorted()).toEqual(['OLD A', 'OLD B']);
});

test('a new title for a note that somebody else has deleted waits for nothing, and people hear why', async () => {
  const id = notes.add('a');
  const { page, told } = await openList();
  const { service, state } = page;
  notes.remove(id);
  service.updateNote(id, { title: 'b' });
  await pass(3);
  expect(state().notes).toMatchObject([{ dirty: false }]);
  expect(told).toEqual(['修改笔记失败：文件/目录无效']);
});

test('a new title that was sent without an answer leaves nothing on the disk when its note is deleted elsewhere', async () => {
  notes.goneCode = 24404;
  const id = notes.add('a');
  const device = await openList();
  once('NoteModify', { lost: 'request' });
  device.page.service.updateNote(id, { title: 'b' });
  await pass(2);
  notes.remove(id);
  await pass(600);
  expect([...device.disk.keys()]).toEqual([]);
});

test('a picture that the disk has lost is kept as the service has it', async () => {
  const picture = `![](data:image/png;base64,${'A'.repeat(2000)})`;
  const id = notes.add(`OLD ${picture}`);
  const device = await openList();
  notes.weather = () => offline;
  device.page.service.updateNote(id, { content: `OLD A ${picture}` });
  await pass(3);
  device.kill();
  for (const [key, value] of device.disk) if (picture.includes(value)) device.disk.delete(key);
  notes.weather = () => ({});
  device.start();
  void device.page.service.saveLeftOver();
  await pass(1);
  expect(notes.bodies()).toEqual(['OLD A ![]()', `OLD ${picture}`]);
});

test.each<{ when: string; seconds: number; work?: (device: TestDevice) => void }>([
  { when: 'soon after the newer one', seconds: 3 },
  { when: 'minutes later', seconds: 200 },
  {
    when: 'while the client is closed',
    seconds: 60,
    work(device) {
      device.quit();
      setTimeout(() => {
        device.start();
        void openList(device);
        void device.page.service.saveLeftOver();
      }, 3_600_000);
    },
  },
])(
  'an older text that was given up and arrives $when replaces nothing for long',
  async ({ seconds, work }) => {
    notes.isOlder = true;
    const id = notes.add('a');
    const device = await openList();
    once('NoteModify', { lateMs: 1000 * seconds });
    device.page.service.updateNote(id, { content: 'a b' });
    await pass(2);
    device.page.service.updateNote(id, { content: 'a b c' });
    await pass(2);
    expect(device.page.state().notes).toMatchObject([{ content: 'a b c', dirty: false }]);
    work?.(device);
    await pass(seconds - 2.4);
    expect(notes.bodies()).toEqual(['a b']);
    await pass(work ? 3600 : 25);
    expect(notes.bodies()).toEqual(['a b c']);
    expect(device.page.state().notes).toMatchObject([{ content: 'a b c', dirty: false }]);
    await pass(600);
    expect([...device.disk.keys()]).toEqual([]);
  },
);

test.each([
  { refusedWith: 1029, reason: '一篇笔记连同图片最多 16 MB' },
  // Also what is answered when somebody else has saved.
  { refusedWith: 24410, reason: '笔记操作失败，请稍后重试' },
])(
  'a text that is refused with $refusedWith waits for the next change, and the reason is told once',
  async ({ refusedWith, reason }) => {
    const id = notes.add('a');
    const device = await openList();
    notes.weather = name => (name === 'NoteModify' ? { refusedWith } : {});
    device.page.service.updateNote(id, { content: 'far too long' });
    await pass(300);
    expect(device.told).toEqual([`修改笔记失败：${reason}`]);
    notes.weather = () => ({});
    await pass(300);
    expect(notes.bodies()).toEqual(['a']);
    device.page.service.updateNote(id, { content: 'short' });
    await pass(2);
    expect(notes.bodies()).toEqual(['short']);
  },
);

test.each<{ what: string; when: string; work: (device: TestDevice, id: string) => unknown; ends: object }>([
  {
    what: 'renamed and moved',
    when: 'before its first save',
    work({ page: { service } }, id) {
      service.updateNote(id, { title: 'named' });
      void service.moveNoteToGroup(id, 2);
    },
    ends: { kept: ['named 2'], deleted: [] },
  },
  {
    what: 'renamed and moved',
    when: 'during its first save, which is slow',
    async work({ page: { service } }, id) {
      once('NoteAdd', { delayMs: 5000 });
      await pass(3);
      service.updateNote(id, { title: 'named' });
      void service.moveNoteToGroup(id, 2);
    },
    ends: { kept: ['named 2'], deleted: [] },
  },
  {
    what: 'moved',
    when: 'after a first save whose answer got lost',
    async work({ page: { service } }, id) {
      once('NoteAdd', { lost: 'answer' });
      await pass(2);
      void service.moveNoteToGroup(id, 2);
    },
    ends: { kept: ['text 2'], deleted: [] },
  },
  {
    what: 'deleted',
    when: 'before its first save',
    work: ({ page: { service } }, id) => void service.deleteNote(id),
    ends: { kept: [], deleted: ['# text'] },
  },
  {
    what: 'deleted',
    when: 'during its first save, which is slow',
    async work({ page: { service } }, id) {
      once('NoteAdd', { delayMs: 5000 });
      await pass(3);
      void service.deleteNote(id);
    },
    ends: { kept: [], deleted: ['# text'] },
  },
  {
    what: 'deleted',
    when: 'the service refuses its text',
    async work({ page: { service } }, id) {
      notes.weather = name => (name === 'NoteAdd' ? { refusedWith: 1029 } : {});
      void service.deleteNote(id);
    },
    ends: { kept: [], deleted: [] },
  },
])('a new note is $what $when', async ({ work, ends }) => {
  const device = await openList();
  const { key } = device.page.service.createNote('markdown');
  await open(device, key);
  device.page.service.updateNote(key, { content: '# text' });
  await work(device, key);
  await pass(20);
  const kept = notes.list().map(({ title, group_id }) => `${title} ${group_id}`);
  expect({ kept, deleted: notes.deleted() }).toEqual(ends);
  const { state } = device.page;
  expect(state()).toMatchObject({ totalCount: kept.length, notes: kept.map(() => ({ dirty: false })) });
});

test.each([
  { when: 'another client was first', before: async (_: TestDevice, id: string) => notes.remove(id) },
  {
    when: 'another client was first and it has just got a new title here',
    async before({ page }: TestDevice, id: string) {
      notes.remove(id);
      page.service.updateNote(id, { title: 'b' });
    },
  },
  {
    when: 'the answer to the first try got lost',
    async before({ page }: TestDevice, id: string) {
      once('NoteDelete', { lost: 'answer' });
      const trying = expect(page.service.deleteNote(id)).rejects.toThrow('删除笔记失败');
      await pass(1);
      await trying;
    },
  },
])('a note can be deleted though $when', async ({ before }) => {
  const id = notes.add('a');
  const device = await openList();
  await before(device, id);
  void device.page.service.deleteNote(id);
  await pass(1);
  expect(device.page.state().notes).toEqual([]);
  expect(notes.deleted()).toEqual(['a']);
});

test.each([
  { command: 'NoteRecycleRestore', work: 'restoreNote', kept: ['a'], code: 1020 },
  { command: 'NoteRecycleRestore', work: 'restoreNote', kept: ['a'], code: 24404 },
  { command: 'NoteRecycleClear', work: 'permanentDeleteNote', kept: [], code: 1020 },
  { command: 'NoteRecycleClear', work: 'permanentDeleteNote', kept: [], code: 24404 },
] as const)(
  '$work can be repeated when its answer got lost ($code)',
  async ({ command, work, kept, code }) => {
    notes.goneCode = code;
    const id = notes.add('a');
    notes.remove(id);
    const { service } = (await openList()).page;
    once(command, { lost: 'answer' });
    const first = expect(service[work](id)).rejects.toThrow('失败');
    await pass(1);
    await first;
    const second = service[work](id);
    await pass(1);
    await second;
    expect({ kept: notes.bodies(), deleted: notes.deleted() }).toEqual({ kept, deleted: [] });
  },
);

test('the deleted notes are listed also when the open one was restored elsewhere, whatever code that has', async () => {
  notes.goneCode = 24404;
  const ids = ['a', 'b'].map(text => notes.add(text));
  for (const id of ids) notes.remove(id);
  const { service, state } = (await openList()).page;
  void service.lists.switchGroup(-1);
  await pass(1);
  service.selectNote(ids[0]!);
  void notes.device().page.service.restoreNote(ids[0]!);
  await pass(1);
  void service.lists.load().catch(() => {});
  await pass(1);
  expect(state()).toMatchObject({ error: undefined, selectedNoteId: ids[0], totalCount: 1 });
});

test('what an editor tells when its note has just gone is kept in a new one', async () => {
  const id = notes.add('a');
  const { service } = (await openList()).page;
  void service.deleteNote(id);
  await pass(1);
  service.updateNote(id, { content: 'a b' }, 'a');
  await pass(3);
  expect({ kept: notes.bodies(), deleted: notes.deleted() }).toEqual({ kept: ['a b'], deleted: ['a'] });
});

test('a note that was deleted while an older save of it could still come leaves nothing on the disk', async () => {
  const id = notes.add('a');
  const device = await openList();
  once('NoteModify', { lost: 'request' });
  device.page.service.updateNote(id, { content: 'a b' });
  await pass(2);
  device.page.service.updateNote(id, { content: 'a b c' });
  await pass(2);
  device.quit();
  device.start();
  void device.page.service.deleteNote(id);
  await pass(5);
  void device.page.service.saveLeftOver();
  await pass(600);
  expect([...device.disk.keys()]).toEqual([]);
});

test('the note that takes the place of a deleted one has its last words', async () => {
  const id = notes.add('a');
  const { service, state } = (await openList()).page;
  const { key } = service.createNote('markdown');
  service.selectNote(key);
  // Its editor tells them when it goes.
  service.updateNote(id, { content: 'ab' });
  await service.deleteNote(key);
  expect(state()).toMatchObject({ selectedNoteId: id, notes: [{ content: 'ab' }] });
});

test('a group that was made without an answer counts as made', async () => {
  const { service, state } = (await openList()).page;
  once('NoteGroupAdd', { lost: 'answer' });
  const adding = service.groups.add('A');
  await pass(1);
  expect(state().groups.filter(({ groupName }) => groupName === 'A')).toEqual([await adding]);
});

test('what is refused changes nothing, and the failure says why', async () => {
  const id = notes.add('a');
  const { service, state } = (await openList()).page;
  void service.groups.load();
  await pass(1);
  notes.weather = () => busy;
  const before = state();
  const failures = [
    service.deleteNote(id),
    service.restoreNote(id),
    service.permanentDeleteNote(id),
    service.moveNoteToGroup(id, 2),
    service.groups.add('A'),
    service.groups.rename(1, 'A'),
    service.groups.remove(1),
  ].map(work => work.catch(({ message }) => message));
  await pass(1);
  const reason = '服务器繁忙，请稍后重试';
  expect(await Promise.all(failures)).toEqual([
    `删除笔记失败：${reason}`,
    `还原笔记失败：${reason}`,
    `永久删除失败：${reason}`,
    `移动笔记失败：${reason}`,
    ...Array(3).fill(`分组操作失败：${reason}`),
  ]);
  expect(state()).toEqual(before);
});

/** From the newest: 49, 48 … 0. */
const fill = () => Array.from({ length: 50 }, (_, number) => notes.add(`${number}`)).toReversed();

test('every note is shown once, whatever is deleted, made or opened on the way to the end', async () => {
  const ids = fill();
  const device = await openList();
  const { service, state } = device.page;
  await open(device, ids[45]!);
  expect(state().selectedNoteId).toBe(ids[45]);
  expect(state().notes[0]).toMatchObject({ noteId: ids[45], content: '4' });
  void service.deleteNote(ids[3]!);
  service.updateNote(service.createNote('markdown').key, { content: 'new' });
  for (let pages = 0; pages < 4; pages++) {
    void service.lists.loadMore();
    void service.lists.loadMore();
    await pass(3);
  }
  const shown = state().notes.map(note => note.noteId);
  expect(shown.toSorted()).toEqual(
    notes
      .list()
      .map(({ id }) => id)
      .toSorted(),
  );
  expect(state()).toMatchObject({ finished: true, totalCount: 50 });
});

test('a note that another page chooses is open once the list is there, wherever it stands', async () => {
  const ids = fill();
  const group = notes.groupId('A');
  const device = notes.device();
  const { service, state } = device.page;
  service.selectNote(ids[45]!);
  void service.lists.load();
  await pass(1);
  expect(state().selectedNoteId).toBe(ids[45]);
  expect(state().notes[0]!.content).toBe('4');
  void service.lists.switchGroup(group);
  await pass(1);
  expect(state()).toMatchObject({ selectedNoteId: null, notes: [] });
  service.selectNote(ids[40]!);
  await pass(1);
  expect(state()).toMatchObject({ selectedNoteId: ids[40], selectedGroupId: 0 });
  expect(state().notes[0]!.content).toBe('9');
  notes.remove(ids[44]!);
  service.selectNote(ids[44]!);
  await pass(1);
  expect(state().selectedNoteId).toBe(ids[40]);
  expect(device.told).toEqual(['笔记加载失败：文件/目录无效']);
});

test.each<{ when: string; change: (device: TestDevice) => unknown }>([
  { when: 'it belongs to no group', change: () => {} },
  {
    when: 'somebody else deletes it',
    change({ page: { service, state } }) {
      const { noteId } = state().notes[0]!;
      notes.remove(noteId);
      service.updateNote(noteId, { content: 'new and more' });
    },
  },
  {
    when: 'somebody else deletes it and all of it was saved',
    change: ({ page: { state } }) => notes.remove(state().notes[0]!.noteId),
  },
])(
  "who writes in a note while a group is shown isn't disturbed by a new list when $when",
  async ({ change }) => {
    const group = notes.groupId('A');
    notes.add('in the group', 'in the group', group);
    const device = await openList();
    const { service, state } = device.page;
    void service.lists.switchGroup(group);
    await pass(1);
    const { key } = service.createNote('markdown');
    await open(device, key);
    service.updateNote(key, { content: 'new' });
    await pass(5);
    change(device);
    const isOpen = () => state().notes.find(({ noteId }) => noteId === state().selectedNoteId)?.key === key;
    const closed = vi.fn();
    onTestFinished(device.page.store.subscribe(() => isOpen() || closed()));
    void service.lists.load();
    await pass(5);
    expect(closed).not.toHaveBeenCalled();
    expect(state().notes).toHaveLength(2);
  },
);

test('of several groups chosen quickly, the last one is shown', async () => {
  fill();
  const group = notes.groupId('A');
  const note = notes.add('only one', 'only one', group);
  const { service, state } = (await openList()).page;
  once('NotePageListGet', { delayMs: 3000 });
  void service.lists.switchGroup(1);
  await pass(0.1);
  void service.lists.switchGroup(group);
  await pass(5);
  expect(state()).toMatchObject({ selectedGroupId: group, notes: [{ noteId: note }], totalCount: 1 });
});

test('when the shown group was deleted elsewhere, all notes are listed, and the open one stays open', async () => {
  const group = notes.groupId('A');
  notes.add('outside');
  const id = notes.add('inside', 'inside', group);
  const [one, other] = [await openList(), await openList()];
  void one.page.service.lists.switchGroup(group);
  await pass(1);
  await open(one, id);
  void other.page.service.groups.remove(group);
  await pass(1);
  one.page.service.groups.recount();
  await pass(1);
  expect(one.page.state()).toMatchObject({ selectedGroupId: 0, selectedNoteId: id, totalCount: 2 });
  expect(one.page.state().notes).toHaveLength(2);
});

test('a body that was changed elsewhere is shown when the note is looked at again, unless somebody types', async () => {
  const id = notes.add('a');
  const { service, state } = (await openList()).page;
  const look = async (seconds: number) => {
    await pass(seconds);
    void service.lists.loadDetail(id);
  };
  notes.change(id, 'b');
  await look(1);
  await pass(1);
  expect(state().notes[0]!.content).toBe('a');
  await look(10);
  await pass(1);
  expect(state().notes[0]!.content).toBe('b');
  notes.change(id, 'c');
  await look(11);
  service.updateNote(id, { content: 'b and more' });
  await pass(5);
  expect(state().notes).toMatchObject([
    { content: 'b and more', noteId: state().selectedNoteId },
    { noteId: id },
  ]);
  expect(notes.bodies()).toEqual(['b and more', 'c']);
});

test.each([
  { when: 'before', text: 'a' },
  { when: 'while the save travels', text: 'a', seconds: 2.5 },
  { when: 'before, and is very long', text: 'a'.repeat(600_000) },
])('whoever writes on sees that the note was moved elsewhere $when', async ({ text, seconds = 0 }) => {
  const group = notes.groupId('A');
  const id = notes.add(text, 'a');
  const [one, other] = [await openList(), await openList()];
  const content = `${text}b`;
  const write = () => one.page.service.updateNote(id, { content });
  if (seconds) write();
  once('NoteModify', { delayMs: 4000 });
  await pass(seconds);
  void other.page.service.moveNoteToGroup(id, group);
  await pass(1);
  if (!seconds) write();
  await pass(10);
  expect(one.page.state().notes).toMatchObject([{ groupId: group, content }]);
  expect(notes.list()).toMatchObject([{ group_id: group }]);
});

test("what was typed before an editor has taken over somebody else's words doesn't replace them", async () => {
  const id = notes.add('a');
  const { service } = (await openList()).page;
  notes.change(id, 'a b');
  await pass(11);
  void service.lists.loadDetail(id);
  await pass(1);
  service.updateNote(id, { content: 'new a' }, 'a');
  await pass(5);
  expect(notes.bodies()).toEqual(['new a', 'a b']);
});

test('three who write in one note at once end with a note each, and go on in it', async () => {
  const id = notes.add('a');
  const devices = [await openList(), await openList(), await openList()];
  const texts = ['a', 'a', 'a'];
  for (let count = 0; count < 20; count++) {
    for (const [index, { page }] of devices.entries()) {
      texts[index] += ` ${index}.${count}`;
      page.service.updateNote(page.state().selectedNoteId!, { content: texts[index]! });
      await pass(1.3 + index);
    }
  }
  await pass(5);
  expect(notes.bodies().toSorted()).toEqual(texts);
  expect(notes.bodyOf(id)).toBe(texts[0]);
  const open = devices.map(({ page }) =>
    page.state().notes.find(note => note.noteId === page.state().selectedNoteId),
  );
  expect(open).toMatchObject(texts.map(content => ({ content, dirty: false })));
  expect(devices.flatMap(({ told }) => told)).toHaveLength(2);
});
