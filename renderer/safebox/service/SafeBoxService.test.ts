import { generateKeyPairSync } from 'node:crypto';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { DiskItem } from '../../../common/diskItem';
import type { UserInfo } from '../../foundation/account/records';
import { userActions } from '../../foundation/account/userSlice';
import { ApiError, RequestProtocolError } from '../../foundation/errors';
import { createAppStore } from '../../mainPage/appStore';
import { SafeBoxApi } from '../api/SafeBoxApi';
import { safeBoxActions } from '../safeBoxSlice';
import { SafeBoxService } from './SafeBoxService';

const { publicKey } = generateKeyPairSync('rsa', { modulusLength: 2048 });
const pem = publicKey.export({ type: 'spki', format: 'pem' }).toString();

const refusal = (ret: number) => new RequestProtocolError({ ret, protocol: '', cmdName: '', cmd: 0 });
const noLine = () => new ApiError({ status: 0, url: '' });

const fileOf = (index: number): DiskItem => ({
  key: `f${index}`,
  parentKey: 'box',
  name: `${index}.txt`,
  isDir: false,
  size: 1,
  modifyTime: 0,
});

type Fields = Record<string, unknown>;
type Answer = Fields | Error | Promise<Fields>;
interface Sent extends Fields {
  safe_req: {
    dir_list: { dir_key: string; dir_name: string; start: number; count: number }[];
    file_list: { file_id: string }[];
  };
}

/** A box with so many files. Each command can be answered otherwise, and as late as a test likes. */
function openBox({ files = 3, isOpen = true, hasMovedIn = async () => true } = {}) {
  const held = Array.from({ length: files }, (_, index) => `f${index}`);
  const sent: { name: string; data: Sent }[] = [];
  const answers: Record<string, (data: Sent) => Answer> = {
    SafeBoxPublicKeyGet: () => ({ public_key: pem }),
    SafeBoxPasswordVerify: () => ({ is_correct: true, safe_token: 'again' }),
    SafeBoxCheckStatus: () => ({ safe_box_pdirkey: 'above', safe_box_dirkey: 'box' }),
    SafeBoxDirFileBatchList({ safe_req }) {
      const { dir_key, start, count } = safe_req.dir_list[0]!;
      const keys = dir_key === 'box' ? held : [`in ${dir_key}`];
      const file_list = keys.slice(start, start + count).map(file_id => ({ file_id, filename: file_id }));
      const finish_flag = start + count >= keys.length;
      return { safe_rsp: { dir_list: [{ dir_list: [], file_list, finish_flag, pdir_key: 'above' }] } };
    },
    SafeBoxDirFileBatchDel({ safe_req }) {
      for (const { file_id } of safe_req.file_list) held.splice(held.indexOf(file_id), 1);
      return { safe_rsp: { freed_space: safe_req.file_list.length } };
    },
  };
  const store = createAppStore();
  const nativeOpen = { open: vi.fn(async () => {}), cancel: vi.fn(async () => {}) };
  const onMovedIntoSafeBox = vi.fn();
  const service = new SafeBoxService({
    api: new SafeBoxApi({
      async webapp(call: { name: string; data?: object }) {
        const { name } = call;
        const data = call.data as Sent;
        sent.push({ name, data });
        const answer = await (answers[name]?.(data) ?? {});
        if (answer instanceof Error) throw answer;
        return answer as never;
      },
    }),
    store,
    nativeOpen: nativeOpen as never,
    getUid: async () => '7',
    prepareMoveIn: async items => ({ isDone: hasMovedIn, follow: () => onMovedIntoSafeBox(items) }),
    onBoxListed() {},
    onErased() {},
    onClosed() {},
  });
  store.dispatch(safeBoxActions.setSafeBoxDirKeys({ pdirKey: 'above', dirKey: 'box' }));
  store.dispatch(safeBoxActions.setSetupStatus('ready'));
  if (isOpen) store.dispatch(safeBoxActions.setSafeToken('first'));
  const shown = () => store.getState().safeBox;
  return {
    service,
    store,
    answers,
    held,
    nativeOpen,
    onMovedIntoSafeBox,
    shown,
    keys: () => shown().items.map(({ key }) => key),
    sentOf: (command: string) => sent.filter(({ name }) => name === command).map(({ data }) => data),
    /** The command's next answers wait until they are let go, each by itself. */
    holdUp(command: string) {
      const usual = answers[command]!;
      const waiting: (() => void)[] = [];
      answers[command] = async data => {
        // As it was when it was asked for.
        const answer = await usual(data);
        await new Promise<void>(resolve => waiting.push(resolve));
        if (answer instanceof Error) throw answer;
        return answer;
      };
      return async (index: number) => {
        await expect.poll(() => waiting.length).toBeGreaterThan(index);
        waiting[index]!();
      };
    },
  };
}

type Box = ReturnType<typeof openBox>;

const renewed = (safe_token: string) => (answer: Answer) => ({ ...(answer as Fields), safe_token });
const inBox: [command: string, work: (box: Box) => Promise<unknown>][] = [
  ['SafeBoxDirFileBatchList', ({ service }) => service.folder.load('box')],
  ['SafeBoxDirFileBatchList', ({ service }) => service.folder.listSubDirs('box', 'above')],
  ['SafeBoxFileBatchDownload', ({ service }) => service.files.getLink(fileOf(0))],
  [
    'SafeBoxDirCreate',
    ({ service }) => service.changes.createDir({ pdirKey: 'box', ppdirKey: 'above', dirName: 'new' }),
  ],
  ['SafeBoxDirFileBatchDel', ({ service }) => service.changes.remove([fileOf(0)])],
];

test.for(inBox)('after the lock the late answer of %s opens nothing', async ([command, work]) => {
  const box = openBox();
  const usual = box.answers[command] ?? (() => ({ safe_rsp: { dir_key: 'd', dir_list: [], file_list: [] } }));
  box.answers[command] = data => renewed('fresh')(usual(data));
  const letGo = box.holdUp(command);
  const working = work(box).catch(() => {});
  await box.service.lock();
  await letGo(0);
  await working;
  expect(box.shown()).toEqual(createAppStore().getState().safeBox);
});

test('a fresh token takes the place of the one that was sent, and of no other', async () => {
  const box = openBox();
  let count = 0;
  const usual = box.answers.SafeBoxDirFileBatchList!;
  box.answers.SafeBoxDirFileBatchList = data => renewed(`fresh ${++count}`)(usual(data));
  await Promise.all([box.service.folder.load('box'), box.service.folder.listSubDirs('box', 'above')]);
  expect(box.shown().safeToken).toBe('fresh 1');
});

test.for([25707, 25708])(
  'the refusal %i closes the box, and what is known of the account stays',
  async code => {
    const box = openBox();
    await box.service.folder.load('box');
    box.answers.SafeBoxFileRename = () => refusal(code);
    await expect(box.service.changes.rename(fileOf(0), 'b')).rejects.toThrow(
      '保险箱令牌已失效，请重新验证密码',
    );
    expect(box.shown()).toMatchObject({ safeToken: null, items: [], currentDirKey: '' });
    expect(box.shown()).toMatchObject({ setupStatus: 'ready', safeBoxDirKey: 'box' });
  },
);

test('the end of an old token does not close a box that was opened anew', async () => {
  const box = openBox();
  box.answers.SafeBoxFileRename = () => refusal(25707);
  const letGo = box.holdUp('SafeBoxFileRename');
  const renaming = expect(box.service.changes.rename(fileOf(0), 'b')).rejects.toThrow('令牌已失效');
  await box.service.lock();
  await box.service.unlock('password');
  await letGo(0);
  await renaming;
  expect(box.shown().safeToken).toBe('again');
});

test('the folder that was opened last is shown, whichever answer comes last', async () => {
  const box = openBox();
  const letGo = box.holdUp('SafeBoxDirFileBatchList');
  const early = box.service.folder.load('a');
  const late = box.service.folder.load('b');
  await letGo(1);
  await late;
  await letGo(0);
  await early;
  expect(box.shown()).toMatchObject({ currentDirKey: 'b', items: [{ key: 'in b' }], loading: false });
});

test('a folder is asked for with its name, also when it is listed anew', async () => {
  const box = openBox();
  for (const key of ['box', 'f0', 'f0']) await box.service.folder.load(key);
  const names = box.sentOf('SafeBoxDirFileBatchList').map(({ safe_req }) => safe_req.dir_list[0]!.dir_name);
  expect(names).toEqual(['', 'f0', 'f0']);
});

test('a further page belongs to its folder', async () => {
  const box = openBox({ files: 150 });
  await box.service.folder.load('box');
  const letGo = box.holdUp('SafeBoxDirFileBatchList');
  const more = box.service.folder.loadMore();
  const other = box.service.folder.load('b');
  await letGo(0);
  await more;
  expect(box.shown()).toMatchObject({ items: { length: 100 }, loading: true });
  await letGo(1);
  await other;
  expect(box.keys()).toEqual(['in b']);
});

test('after a change the folder keeps the pages that it shows, and is replaced once', async () => {
  const box = openBox({ files: 450 });
  await box.service.folder.load('box');
  while (box.keys().length < 300) await box.service.folder.loadMore();
  const seen = new Set<number>();
  const usual = box.answers.SafeBoxDirFileBatchList!;
  box.answers.SafeBoxDirFileBatchList = data => {
    seen.add(box.keys().length);
    return usual(data);
  };
  box.held.unshift('new');
  await box.service.folder.reload('box');
  expect([...seen]).toEqual([300]);
  expect(box.keys()).toEqual(box.held.slice(0, 300));
});

test('a folder that is scrolled while it is listed anew goes on to its end', async () => {
  const box = openBox({ files: 250 });
  await box.service.folder.load('box');
  const letGo = box.holdUp('SafeBoxDirFileBatchList');
  const reloading = box.service.folder.reload('box');
  await expect.poll(() => box.sentOf('SafeBoxDirFileBatchList').length).toBe(2);
  const more = box.service.folder.loadMore();
  await letGo(0);
  await reloading;
  const again = box.service.folder.loadMore();
  await letGo(1);
  await letGo(2);
  await Promise.all([more, again]);
  expect(box.shown()).toMatchObject({ items: { length: 200 }, finishFlag: false, loading: false });
});

test('a folder is listed to its end also when no page tells whether it is the last', async () => {
  const box = openBox({ files: 200 });
  const usual = box.answers.SafeBoxDirFileBatchList!;
  box.answers.SafeBoxDirFileBatchList = async data => {
    const answer = (await usual(data)) as { safe_rsp: { dir_list: Fields[] } };
    delete answer.safe_rsp.dir_list[0]!.finish_flag;
    return answer;
  };
  await box.service.folder.load('box');
  for (let tries = 0; tries < 5; tries++) await box.service.folder.loadMore();
  expect(box.keys()).toEqual(box.held);
  expect(box.sentOf('SafeBoxDirFileBatchList')).toHaveLength(3);
});

test('a folder that is being opened is not held up by the news of another', async () => {
  const box = openBox();
  await box.service.folder.load('box');
  const letGo = box.holdUp('SafeBoxDirFileBatchList');
  const opening = box.service.folder.load('b');
  const news = box.service.folder.reload('box');
  await letGo(0);
  await Promise.all([opening, news]);
  expect(box.keys()).toEqual(['in b']);
});

test('a folder that is clicked while news of the one before wait for its listing is shown', async () => {
  const box = openBox();
  await box.service.folder.load('box');
  const letGo = box.holdUp('SafeBoxDirFileBatchList');
  const refreshing = box.service.folder.load('box');
  void box.service.folder.reload('box');
  const opening = box.service.folder.load('b');
  await letGo(0);
  await refreshing;
  await letGo(1);
  await opening;
  expect(box.keys()).toEqual(['in b']);
});

test.for([
  { when: 'no answer comes', failure: noLine(), text: '网络异常，请稍后重试' },
  { when: 'the service refuses', failure: refusal(1000), text: /./ },
])('when $when a folder stays as it is and tells why', async ({ failure, text }) => {
  const box = openBox();
  await box.service.folder.load('box');
  box.answers.SafeBoxDirFileBatchList = () => failure;
  await expect(box.service.folder.load('b')).rejects.toThrow(text);
  expect(box.shown()).toMatchObject({ currentDirKey: 'box', items: { length: 3 }, loading: false });
  expect(box.shown().error).toMatch(/./);
});

test('what a later request of a deletion does not reach stays, and one failure is told', async () => {
  const box = openBox({ files: 25 });
  await box.service.folder.load('box');
  const usual = box.answers.SafeBoxDirFileBatchDel!;
  box.answers.SafeBoxDirFileBatchDel = data =>
    box.sentOf('SafeBoxDirFileBatchDel').length === 3 ? refusal(1000) : usual(data);
  const progress = vi.fn();
  const items = box.shown().items;
  await expect(box.service.changes.remove(items, progress)).rejects.toThrow('删除失败');
  expect(progress.mock.calls).toEqual([
    [10, 25],
    [20, 25],
  ]);
  expect(box.keys()).toEqual(items.slice(20).map(({ key }) => key));
});

test.for([
  { gone: ['f0', 'f120'], isDone: true },
  { gone: ['f0'], isDone: false },
])('a move out without an answer counts when $gone have left the box', async ({ gone, isDone }) => {
  const box = openBox({ files: 150 });
  await box.service.folder.load('box');
  box.answers.SafeBoxMoveOut = () => {
    for (const key of gone) box.held.splice(box.held.indexOf(key), 1);
    return noLine();
  };
  const moving = box.service.changes.moveOut([fileOf(0), fileOf(120)], 'drive');
  await (isDone ? moving : expect(moving).rejects.toThrow('网络异常'));
  expect(box.keys()).not.toContain('f0');
});

test('items that the service leaves out of a deletion are counted', async () => {
  const box = openBox();
  box.answers.SafeBoxDirFileBatchDel = () => ({
    safe_rsp: { freed_space: 1, file_list: [{ retcode: 0 }, { retcode: 1020 }], dir_list: [{ retcode: 1 }] },
  });
  await expect(box.service.changes.remove([fileOf(0)])).rejects.toThrow('2 项删除失败');
});

test('a change counts although the folder could not be listed after it', async () => {
  const box = openBox();
  await box.service.folder.load('box');
  box.answers.SafeBoxDirFileBatchList = noLine;
  await box.service.changes.moveOut([fileOf(0)], 'drive');
  expect(box.shown()).toMatchObject({ items: { length: 3 }, error: null });
});

test.for([
  { answer: { is_correct: false, fail_retry_count: 0 }, text: '密码错误，还有 0 次机会' },
  { answer: { is_correct: false }, text: '密码错误' },
  { answer: refusal(25704), text: '密码到达每日错误上限' },
  { answer: refusal(25708), text: '保险箱已被锁' },
  { answer: refusal(25715), text: '本机时间不准确' },
  { answer: refusal(25716), text: '密码验证失败' },
  { answer: noLine(), text: '网络异常' },
])('an unlock that fails says "$text"', async ({ answer, text }) => {
  const box = openBox({ isOpen: false });
  box.answers.SafeBoxPasswordVerify = () => answer;
  await expect(box.service.unlock('password')).rejects.toThrow(text);
  expect(box.shown().safeToken).toBeNull();
});

test.for([
  { answer: refusal(25700), status: 'not_member' },
  { answer: refusal(25701), status: 'vip_expired' },
  { answer: refusal(25702), status: 'not_setup' },
  { answer: refusal(25702), status: 'not_member', isMember: false },
  { answer: {}, status: 'not_setup' },
  { answer: { safe_box_pdirkey: 'above', safe_box_dirkey: 'box' }, status: 'ready' },
  { answer: noLine(), status: 'unknown', fails: true },
  { answer: refusal(1000), status: 'unknown', fails: true },
])('a check of the status ends in $status', async ({ answer, status, isMember = true, fails = false }) => {
  const box = openBox({ isOpen: false });
  if (!isMember) box.store.dispatch(userActions.userFulfilled({ vipType: 0, vipDetail: {} } as UserInfo));
  await box.service.lock();
  box.answers.SafeBoxCheckStatus = () => answer;
  const hasFailed = await box.service.status.check().then(
    () => false,
    () => true,
  );
  expect([box.shown().setupStatus, hasFailed]).toEqual([status, fails]);
});

test('a check that was on its way during the set-up does not undo it', async () => {
  const box = openBox({ isOpen: false });
  box.answers.SafeBoxCheckStatus = () => ({});
  box.answers.SafeBoxPasswordSet = () => ({ safe_token: 'new', safe_box_pdirkey: 'a', safe_box_dirkey: 'b' });
  const letGo = box.holdUp('SafeBoxCheckStatus');
  const check = box.service.status.check();
  await box.service.setUp('password');
  await letGo(0);
  await check;
  expect(box.shown()).toMatchObject({ setupStatus: 'ready', safeToken: 'new', safeBoxDirKey: 'b' });
});

test('a new password counts when only the answer got lost', async () => {
  const { answers, service } = openBox();
  answers.SafeBoxPasswordMod = noLine;
  await service.passwords.modify('old one', 'new one');
  answers.SafeBoxPasswordVerify = () => ({ is_correct: false });
  await expect(service.passwords.modify('old one', 'new one')).rejects.toThrow('网络异常');
});

test('whoever sets up a box without a recovery hears that the service wants one', async () => {
  const box = openBox({ isOpen: false });
  box.answers.SafeBoxPasswordSet = () => refusal(25711);
  box.answers.SafeBoxCheckStatus = () => ({});
  await expect(box.service.setUp('password')).rejects.toThrow('没有带密保问题');
});

test.for([
  { when: 'without an answer', answer: noLine() },
  { when: 'with an answer that lacks its keys', answer: {} },
])('a box that was set up $when is opened', async ({ answer }) => {
  const box = openBox({ isOpen: false });
  await box.service.lock();
  box.answers.SafeBoxPasswordSet = () => answer;
  await box.service.setUp('password');
  expect(box.shown()).toMatchObject({ setupStatus: 'ready', safeBoxDirKey: 'box', safeToken: 'again' });
});

test.for([
  { answer: {}, isGone: true, text: undefined, status: 'ready' },
  { answer: noLine(), isGone: true, text: undefined, status: 'ready' },
  { answer: noLine(), isDone: false, isGone: false, text: '网络异常', status: 'ready' },
  { answer: noLine(), isDone: undefined, isGone: true, text: '网络异常', status: 'ready' },
  { answer: refusal(1000), isGone: false, text: '移入保险箱失败', status: 'ready' },
  { answer: refusal(25701), isGone: false, text: '续费会员', status: 'vip_expired' },
])('files are moved in, or "$text"', async ({ answer, isGone, text, status, ...look }) => {
  const hasMovedIn = async () => {
    if ('isDone' in look && look.isDone === undefined) throw noLine();
    return look.isDone ?? true;
  };
  const box = openBox({ isOpen: false, hasMovedIn });
  box.answers.SafeBoxMoveIn = () => answer;
  const items = [fileOf(0)];
  const moving = box.service.changes.moveIn(items, '');
  await (text ? expect(moving).rejects.toThrow(text) : moving);
  expect(box.onMovedIntoSafeBox.mock.calls).toEqual(isGone ? [[items]] : []);
  expect(box.shown().setupStatus).toBe(status);
  expect(box.sentOf('SafeBoxMoveIn')[0]).not.toHaveProperty('safe_token');
});

test('a move into the box that is asked for again while it waits is made once, and succeeds for both', async () => {
  const box = openBox();
  await Promise.all([1, 2].map(() => box.service.changes.moveIn([fileOf(0)], '')));
  expect(box.sentOf('SafeBoxMoveIn')).toHaveLength(1);
});

test('files that come into the box after the client has given up leave the drive then', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  let isDone = false;
  const box = openBox({ hasMovedIn: async () => isDone });
  box.answers.SafeBoxMoveIn = noLine;
  const items = [fileOf(0)];
  await expect(box.service.changes.moveIn(items, '')).rejects.toThrow();
  await vi.advanceTimersByTimeAsync(10_000);
  expect(box.onMovedIntoSafeBox).not.toHaveBeenCalled();
  isDone = true;
  await vi.advanceTimersByTimeAsync(60_000);
  expect(box.onMovedIntoSafeBox.mock.calls).toEqual([[items]]);
});

test('files that came into the box leave no copy here, also when the line was away for minutes', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const hasMovedIn = vi.fn(async () => true);
  const box = openBox({ hasMovedIn });
  box.answers.SafeBoxMoveIn = noLine;
  hasMovedIn.mockRejectedValue(noLine());
  await expect(box.service.changes.moveIn([fileOf(0)], '')).rejects.toThrow();
  await vi.advanceTimersByTimeAsync(300_000);
  expect(box.onMovedIntoSafeBox).toHaveBeenCalledTimes(1);
  hasMovedIn.mockResolvedValue(true);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(box.onMovedIntoSafeBox).toHaveBeenCalledTimes(2);
});

test.for([
  { isOpen: true, token: 'first' },
  { isOpen: false, token: 'own' },
])('a folder of an upload is made with the token "$token"', async ({ isOpen, token }) => {
  const box = openBox({ isOpen });
  box.answers.SafeBoxDirCreate = () => ({ safe_token: 'fresh', safe_rsp: { dir_key: 'd' } });
  const folder = { pdirKey: 'box', ppdirKey: 'above', dirName: 'new', safeToken: 'own' };
  expect(await box.service.changes.createDir(folder)).toMatchObject({ dirKey: 'd', dirName: 'new' });
  expect(box.sentOf('SafeBoxDirCreate')).toMatchObject([{ safe_token: token }]);
  expect(box.shown().safeToken).toBe(isOpen ? 'fresh' : null);
});

test('what was opened in applications is given up with the lock, also while it is on its way', async () => {
  const box = openBox();
  box.answers.SafeBoxFileBatchDownload = () => ({ safe_rsp: { file_list: [{ download_url: 'https://a' }] } });
  const { signal } = new AbortController();
  await box.service.files.open(fileOf(0), signal);
  // Cancelled by its user.
  await box.service.files.open(fileOf(2), AbortSignal.abort());
  expect(box.nativeOpen.open).toHaveBeenCalledWith(
    expect.objectContaining({ fileId: 'f0', source: 'safe-box' }),
  );
  const letGo = box.holdUp('SafeBoxFileBatchDownload');
  const opening = box.service.files.open(fileOf(1), signal);
  await box.service.lock();
  await letGo(0);
  await opening;
  expect(box.nativeOpen.open).toHaveBeenCalledOnce();
  expect(box.nativeOpen.cancel.mock.calls).toEqual([['f0']]);
});

test('an answer that comes after the account has signed out changes nothing', async () => {
  const box = openBox({ isOpen: false });
  const letGo = box.holdUp('SafeBoxPasswordVerify');
  const unlocking = box.service.unlock('password');
  await letGo(0);
  box.service.dispose();
  await unlocking;
  expect(box.shown().safeToken).toBeNull();
});
