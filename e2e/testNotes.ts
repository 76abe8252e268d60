import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import type { Cloud } from '../cloud/Cloud';
import { noteRows } from '../cloud/commands/harbelNote';
import { rowsOf } from '../cloud/commands/row';
import { Refusal } from '../cloud/refusal';
import { Store } from '../cloud/store/Store';
import { harbelNote, markdownNoteType } from '../common/wire/harbelNote';
import { UserScopedStorage } from '../renderer/foundation/account/UserScopedStorage';
import { ApiError, RequestProtocolError } from '../renderer/foundation/errors';
import { NetworkService } from '../renderer/foundation/network/NetworkService';
import type { RequestService, WebappCall } from '../renderer/foundation/request/RequestService';
import { createAppStore } from '../renderer/mainPage/appStore';
import { NoteApi } from '../renderer/note/service/NoteApi';
import { NoteService } from '../renderer/note/service/NoteService';

/** What befalls a command on its way. */
export interface Weather {
  delayMs?: number;
  lost?: 'request' | 'answer';
  refusedWith?: number;
  /** Nobody hears of it any more, but then it arrives all the same. */
  lateMs?: number;
}

const noSuchNote = 1020;

const rows = new Map(rowsOf(harbelNote, noteRows));
const sleep = (ms: number) => new Promise(resolve => setTimeout(resolve, ms));

/**
 * The notes of one account, as the real cloud keeps them, without a network between: everything runs by the timers of
 * the test.
 */
export function openTestNotes() {
  const folder = mkdtempSync(path.join(tmpdir(), 'harbel-notes-'));
  const store = new Store(folder);
  const account = store.addAccount('tolvo', {} as never);
  const { uid } = account;
  const cloud = {
    store,
    control: { limits: { batch: 100 }, refusedEntries: { check: () => {} } },
    config: { siteAddress: 'http://127.0.0.1:8640', previewPictureHosts: ['127.0.0.1'] },
    links: { make: () => 'picture' },
  } as unknown as Cloud;
  const notes = {
    /** When the last command arrived. */
    lastAsked: 0,
    /** The commands that were sent. */
    calls: [] as string[],
    weather: (_command: string): Weather => ({}),
    /** An older service replaces whatever it has. */
    isOlder: false,
    /** What it says of a note that it doesn't have there. */
    goneCode: noSuchNote,
    groupId: (name: string) => store.noteGroups.add(uid, name).id,
    add: (body: string, title = body, group = 1) =>
      store.notes.add(uid, markdownNoteType, { title, body, group }).id,
    /** By another client. */
    change(id: string, body: string, title = store.notes.get(uid, id).title): void {
      store.notes.change(uid, id, { title, body, group: store.notes.get(uid, id).group_id });
    },
    remove: (id: string) => store.notes.remove(uid, id),
    /** For good. */
    clear: (id: string) => store.notes.clear(uid, id),
    bodyOf: (id: string) => store.notes.body(id)!,
    /** The bodies of all notes, the last changed first. */
    bodies: () => notes.list().map(({ id }) => store.notes.body(id)!),
    list: () => store.notes.list(uid, 0, 0, 1000).notes,
    deleted: () => store.notes.deleted(uid, 0, 1000).notes.map(({ id }) => store.notes.body(id)!),
    device: () => new TestDevice(send),
    close(): void {
      store.close();
      rmSync(folder, { recursive: true });
    },
  };

  const codeFor = (code: number) => (code === noSuchNote ? notes.goneCode : code);

  async function send({ protocol, name, cmd, data = {} }: WebappCall): Promise<object> {
    notes.calls.push(name);
    const { delayMs = 10, lost, refusedWith, lateMs } = notes.weather(name);
    await sleep(delayMs / 2);
    const about = { protocol, cmdName: name, cmd };
    if (lost === 'request') throw new ApiError({ status: 0, url: name });
    if (refusedWith) throw new RequestProtocolError({ ...about, ret: refusedWith });
    notes.lastAsked = Date.now();
    const heard = notes.isOlder ? { ...data, base_mtime: undefined, base_group_id: undefined } : data;
    const run = () => rows.get(`${protocol}/${name}`)!.run(account, heard, cloud, 'pc', '');
    if (lateMs) {
      setTimeout(
        () =>
          void Promise.resolve()
            .then(run)
            .catch(() => {}),
        lateMs,
      );
      throw new ApiError({ status: 0, url: name });
    }
    let answer: object;
    try {
      answer = structuredClone(await run());
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      await sleep(delayMs / 2);
      throw new RequestProtocolError({ ...about, ret: codeFor(error.code) });
    }
    const { ret_msg = [], rsp_item_list = [] } = answer as Record<string, { retcode: number }[]>;
    for (const result of [...ret_msg, ...rsp_item_list]) result.retcode = codeFor(result.retcode);
    await sleep(delayMs / 2);
    if (lost === 'answer') throw new ApiError({ status: 0, url: name });
    return answer;
  }
  return notes;
}

export type TestNotes = ReturnType<typeof openTestNotes>;

/** A machine with a client, which can be quit, killed and started again. */
export class TestDevice {
  readonly network = new NetworkService();
  /** What people were told. */
  readonly told: string[] = [];
  page!: ReturnType<TestDevice['open']>;
  /** The entries of the store that outlives the page. */
  readonly disk = new Map<string, string>();

  constructor(private readonly send: (call: WebappCall) => Promise<object>) {
    this.start();
  }

  start(): void {
    this.page = this.open();
  }

  /** With the page's last words. */
  quit(): void {
    this.page.service.leave();
    this.kill();
  }

  kill(): void {
    this.page.isAlive = false;
    this.page.service.dispose();
  }

  private open() {
    const store = createAppStore();
    const page = { isAlive: true, store };
    const storage = new UserScopedStorage({
      getString: key => this.disk.get(key),
      setString: (key, value) => void (page.isAlive && this.disk.set(key, value)),
      removeKey: key => void (page.isAlive && this.disk.delete(key)),
    });
    storage.setUid('1');
    // Nobody hears what is answered to a page that has gone.
    const request = async (call: WebappCall) => {
      const answered = page.isAlive ? this.send(call) : undefined;
      const settled = await answered?.catch(error => ({ error }));
      if (!page.isAlive) return new Promise(() => {});
      if (settled && 'error' in settled) throw settled.error;
      return settled;
    };
    const service = new NoteService({
      api: new NoteApi({ webapp: request as RequestService['webapp'] }),
      store,
      storage,
      network: this.network,
      tell: notice => this.told.push(notice),
      tellFailure: problem => this.told.push(problem),
      onNoteRemoved() {},
    });
    return Object.assign(page, { service, state: () => store.getState().note });
  }
}
