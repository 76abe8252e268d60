import { expect, onTestFinished, test, vi } from 'vitest';
import { openTestNotes, type TestDevice, type TestNotes, type Weather } from '../../../e2e/testNotes';
import { Dice } from '../../../scripts/shuffle/Dice';
import { EditorText } from '../editors/EditorText';

/** In seconds. */
const pass = (time: number) => vi.advanceTimersByTimeAsync(1000 * time);

/** Writes at the end of the open note, in an editor that is the page's own but for its looks. */
class Writer {
  private open?: { key: string; editor: EditorText<string> };
  private written = '';

  constructor(private readonly device: TestDevice) {
    device.page.store.subscribe(() => queueMicrotask(() => this.follow()));
  }

  /** False while no note is open. */
  write(word: string): boolean {
    if (!this.open) return false;
    this.written += ` ${word}`;
    this.open.editor.changed();
    return true;
  }

  stop(): void {
    this.open?.editor.tellNow();
  }

  private follow(): void {
    const { service, state } = this.device.page;
    const { notes, selectedNoteId, selectedGroupId } = state();
    const note = notes.find(({ noteId }) => noteId === selectedNoteId);
    const isEditable = note?.contentFetched && selectedGroupId >= 0;
    if (this.open && this.open.key === note?.key && isEditable) {
      this.show(note.content);
      return;
    }
    const { open } = this;
    this.open = undefined;
    open?.editor.end();
    if (!isEditable) return;
    const { key, content } = note;
    this.written = content;
    const editor = new EditorText({
      contents: () => this.written,
      text: () => this.written,
      onWrite: () => service.lists.loadDetail(key).catch(() => {}),
      onChange: (text, before) => service.updateNote(key, { content: text }, before),
    });
    editor.shown(content);
    this.open = { key, editor };
  }

  private show(text: string): void {
    const { editor } = this.open!;
    if (editor.isKnown(text)) return;
    const typed = this.written.slice(editor.lastGiven.length);
    this.written = text + typed;
    if (typed) editor.merged(text, text);
    else editor.shown(text);
  }
}

/** Long ones aren't stored with the text. */
const pictureOf = (number: number) => `data:image/png;base64,${String(number).padStart(1000, 'A')}`;

const fair = (): Weather => ({});
/** With the commands that may come late, and by how much. */
const weathersOf = (dice: Dice, late: Record<string, number>): ((command: string) => Weather)[] => [
  fair,
  () => ({ delayMs: dice.between(1, 5000) }),
  () => ({ lost: dice.pick([undefined, 'request', 'answer'] as const), delayMs: dice.between(1, 500) }),
  () => ({ refusedWith: dice.pick([undefined, 190044]) }),
  () => ({ lost: 'request' }),
  command => (command in late ? { lateMs: dice.between(1, late[command]!) } : {}),
];

interface Desk {
  notes: TestNotes;
  dice: Dice;
  groups: readonly [number, number];
  /** All that anybody writes. */
  words: Set<string>;
  /** A crash may take the words of its last two seconds along. */
  unsure: Set<string>;
  /** Nobody else writes in the notes. */
  isAlone: boolean;
}

/** Somebody at a machine of their own, who does one thing after the other. */
function sitDown({ notes, dice, groups: [a, b], words, unsure, isAlone }: Desk) {
  const device = notes.device();
  let writer: Writer;
  /** When they were written here. */
  const written = new Map<string, number>();

  const quietly = (work: Promise<unknown>) => void work.catch(() => {});
  const service = () => device.page.service;
  const state = () => device.page.state();
  const anyNote = () => dice.pick(state().notes)?.noteId ?? '';
  const look = () => quietly(service().lists.loadDetail(state().selectedNoteId ?? ''));
  const open = (id: string) => {
    if (!id) return;
    service().selectNote(id);
    look();
  };
  const start = () => {
    device.start();
    writer = new Writer(device);
    const { page } = device;
    setTimeout(() => page.isAlive && void page.service.saveLeftOver(), 5000);
    quietly(page.service.lists.load());
  };
  const isDeletedShown = () => state().selectedGroupId < 0;

  const steps: { [what: string]: [chance: number, step: () => unknown] } = {
    write: [
      30,
      () => {
        const isPicture = dice.below(5) === 0;
        const word = isPicture ? pictureOf(words.size) : `w${words.size}.`;
        if (!writer.write(word)) return;
        words.add(word);
        written.set(word, Date.now());
      },
    ],
    'write elsewhere': [
      isAlone ? 0 : 10,
      () => {
        const note = dice.pick(notes.list());
        if (!note) return;
        const word = `w${words.size}.`;
        words.add(word);
        notes.change(note.id, `${notes.bodyOf(note.id)} ${word}`);
      },
    ],
    'delete elsewhere': [
      2,
      () => {
        const note = dice.pick(notes.list());
        if (!note) return;
        const body = notes.bodyOf(note.id);
        notes.remove(note.id);
        // An older service may lack words just then that the note is to get back.
        if (notes.isOlder || dice.below(2)) return;
        // For good, with all that was in it.
        for (const word of words) if (body.includes(word)) unsure.add(word);
        notes.clear(note.id);
      },
    ],
    'think for a moment': [10, () => pass(dice.below(1000) / 1000)],
    'go for a coffee': [4, () => pass(dice.below(30))],
    'open one of the list': [10, () => open(anyNote())],
    'open a search result': [2, () => open(dice.pick(notes.list())?.id ?? '')],
    'begin a note': [3, () => open(service().createNote(dice.pick(['markdown', 'richtext'])).noteId)],
    'look at a group': [3, () => quietly(service().lists.switchGroup(dice.pick([0, 0, a, b, -1])))],
    refresh: [2, () => quietly(service().lists.load())],
    scroll: [2, () => quietly(service().lists.loadMore())],
    'come back to the window': [2, look],
    rename: [2, () => isDeletedShown() || service().updateNote(anyNote(), { title: `title${words.size}` })],
    move: [2, () => quietly(service().moveNoteToGroup(anyNote(), dice.pick([1, a, b])))],
    delete: [
      1,
      async () => {
        if (isDeletedShown()) return;
        // The question before it takes the focus, and stays until it is done.
        writer.stop();
        let isOver = false;
        quietly(
          service()
            .deleteNote(anyNote())
            .finally(() => (isOver = true)),
        );
        while (!isOver) await pass(0.1);
      },
    ],
    quit: [
      1,
      () => {
        window.dispatchEvent(new Event('beforeunload'));
        device.quit();
        start();
      },
    ],
    crash: [
      1,
      () => {
        for (const [word, time] of written) if (time > Date.now() - 2000) unsure.add(word);
        device.kill();
        start();
      },
    ],
    'change the weather': [
      3,
      () => {
        // Somebody may write on in the second note that a late first save has made.
        const late = { NoteModify: 60_000, ...(!isAlone && { NoteAdd: 4500 }) };
        notes.weather = dice.pick(weathersOf(dice, late));
      },
    ],
    'pull the cable': [
      1,
      () => {
        device.network.updateStatus('offline');
        device.network.updateStatus('online');
      },
    ],
  };
  const all = Object.values(steps).flatMap(([chance, step]) => Array<typeof step>(chance).fill(step));

  start();
  return { device, state, act: () => dice.pick(all)() };
}

function startNotes(): TestNotes {
  vi.useFakeTimers({ now: Date.parse('2026-01-01') });
  vi.stubGlobal('window', new EventTarget());
  const notes = openTestNotes();
  onTestFinished(() => {
    notes.close();
    vi.unstubAllGlobals();
    vi.useRealTimers();
  });
  return notes;
}

test('whoever writes on while the service answers late does so in the newest text', async () => {
  const notes = startNotes();
  const id = notes.add('one');
  const device = notes.device();
  const writer = new Writer(device);
  const { service } = device.page;
  void service.lists.load();
  await pass(1);
  service.selectNote(id);
  void service.lists.loadDetail(id);
  await pass(11);
  notes.change(id, 'one two');
  notes.weather = () => ({ delayMs: 1500 });
  writer.write('three');
  await pass(15);
  expect(notes.bodies()).toEqual(['one two three']);
});

const shuffles = [
  { machines: 1, seeds: 60 },
  { machines: 2, seeds: 20 },
].flatMap(({ machines, seeds }) => Array.from({ length: seeds }, (_, seed) => ({ machines, seed })));

test.each(shuffles)('no word gets lost: machines $machines, shuffle $seed', async ({ machines, seed }) => {
  const notes = startNotes();
  const isSingle = machines === 1;
  const isAlone = isSingle && seed % 2 === 1;
  notes.isOlder = isSingle && seed % 4 === 1;
  if (seed % 3 === 2) notes.goneCode = 24404;
  const dice = new Dice(seed);
  const groups = [notes.groupId('A'), notes.groupId('B')] as const;
  // Two machines shall meet in them.
  for (let count = 0; count < (isSingle ? 30 : 6); count++)
    notes.add(`old${count}`, `old${count}`, dice.pick([1, groups[0]]));
  const words = new Set<string>();
  const unsure = new Set<string>();
  const people = Array.from({ length: machines }, () =>
    sitDown({ notes, dice, groups, words, unsure, isAlone }),
  );
  for (let count = 0; count < 300; count++) {
    await people[count % machines]!.act();
    await pass(0.01);
  }
  notes.weather = fair;
  await pass(600);

  const [kept, deleted] = [notes.bodies(), notes.deleted()].map(bodies => bodies.join(' ').split(' '));
  const wrong = [...words].filter(word => {
    const count = kept!.filter(found => found === word).length;
    return (isAlone && count > 1) || (count < 1 && !unsure.has(word) && !deleted!.includes(word));
  });
  expect(wrong).toEqual([]);
  for (const { device, state } of people) {
    expect(state().notes.filter(note => note.dirty)).toEqual([]);
    expect([...device.disk.keys()]).toEqual([]);
  }
});
