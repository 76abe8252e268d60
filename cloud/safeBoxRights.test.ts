import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { harbelFileInboxClient } from '../common/wire/harbelFileInboxClient';
import { harbelFileLibClient } from '../common/wire/harbelFileLibClient';
import { harbelFileSearch } from '../common/wire/harbelFileSearch';
import { harbelOrdiskClient as drive } from '../common/wire/harbelOrdiskClient';
import { harbelPwd } from '../common/wire/harbelPwd';
import { harbelRecentFeedClient } from '../common/wire/harbelRecentFeedClient';
import { harbelSafeBox as commands, type SafeWireStrategy } from '../common/wire/harbelSafeBox';
import { harbelShare } from '../common/wire/harbelShare';
import { CloudClient } from './client/CloudClient';
import { createFolder } from './client/createFolder';
import { GroupClient } from './client/GroupClient';
import { SafeBoxClient } from './client/SafeBoxClient';
import { UploadClient, uploadFile } from './client/uploadFile';
import { runCloud } from './runCloud';
import { md5Of, newKey } from './store/secrets';
import { askToUpload, driveCommands, expectRefusals, visitCommands } from './testAttempts';
import { demo, startTestCloud, type TestCloud } from './testCloud';

let cloud: TestCloud;
beforeAll(async () => {
  cloud = await startTestCloud();
});
afterAll(() => cloud.stop());

const [password, phone, shown] = ['open sesame', '13800005678', '138****5678'];
const picture = Buffer.from('<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>');
const minutes = 60_000;
const byPhone = (verify_id: string, verify_code: string): SafeWireStrategy => ({
  verify_type: 3,
  phone_item: { verify_id, verify_code },
});

async function owner(): Promise<SafeBoxClient> {
  const user = await cloud.user();
  await user.ask('/vip', { method: 'POST', body: 'offer=member' });
  const box = new SafeBoxClient(user);
  return box.setUp(password, byPhone(phone, await box.codeTo(phone)));
}

/** A program that has the owner's cookies, and nothing else. */
function thiefOf({ user }: SafeBoxClient): SafeBoxClient {
  const thief = cloud.client();
  for (const [name, value] of user.cookies) thief.cookies.set(name, value);
  return new SafeBoxClient(thief);
}

const later = (aheadMs: number) => cloud.client().control('PUT', 'clock', { aheadMs });

/** What somebody without the password tries, and the code that they get; 0 for an answer. */
const attempts: {
  tries: string;
  gets: number | number[];
  run(thief: SafeBoxClient, owner: SafeBoxClient): Promise<unknown>;
}[] = [
  {
    tries: 'another first password',
    gets: 25712,
    run: async thief => thief.setUp('mine'),
  },
  { tries: 'a reset without proof', gets: 25723, run: thief => reset(thief) },
  {
    tries: 'a reset with a code sent to another phone',
    gets: 25725,
    run: async thief => {
      const own = '13911112222';
      return reset(thief, byPhone(own, await thief.signatureOf(own, await thief.codeTo(own))));
    },
  },
  {
    tries: 'to have the code for a reset sent to another phone',
    gets: 25725,
    run: thief => thief.codeTo('13911112222', { is_reset_pwd: true }),
  },
  {
    tries: 'to find the hidden digits of the phone',
    gets: [25725, 25725],
    run: thief =>
      codesOf([() => thief.codeTo(phone, { is_reset_pwd: true }), () => reset(thief, byPhone(phone, 'x'))]),
  },
  {
    tries: 'a reset with the typed code',
    gets: 25721,
    run: async thief => reset(thief, byPhone(shown, await thief.codeTo(shown))),
  },
  {
    tries: 'a reset with a signature that was used before',
    gets: [0, 25721],
    run: async (thief, owner) => {
      const code = await owner.codeTo(shown, { is_reset_pwd: true });
      const proof = byPhone(shown, await owner.signatureOf(shown, code));
      return codesOf([() => reset(owner, proof), () => reset(thief, proof)]);
    },
  },
  {
    tries: 'a reset with a signature of more than ten minutes ago',
    gets: 25721,
    run: async (thief, owner) => {
      const code = await owner.codeTo(shown, { is_reset_pwd: true });
      const proof = byPhone(shown, await owner.signatureOf(shown, code));
      await later(10 * minutes);
      return reset(thief, proof);
    },
  },
  {
    tries: 'a reset with a signature of another account',
    gets: 25721,
    run: async thief => {
      const other = new SafeBoxClient(await cloud.user());
      return reset(thief, byPhone(shown, await other.signatureOf(phone, await other.codeTo(phone))));
    },
  },
  {
    tries: 'the right code after five wrong ones',
    gets: 25721,
    run: async thief => {
      const code = await thief.codeTo(phone);
      for (const _ of Array(5)) await codeOf(thief.signatureOf(phone, 'wrong'));
      return thief.signatureOf(phone, code);
    },
  },
  {
    tries: 'an eleventh code',
    gets: 190054,
    run: async thief => {
      for (const _ of Array(9)) await thief.codeTo(phone);
      return thief.codeTo(phone);
    },
  },
  {
    tries: 'wrong passwords, each with another command, and then the right one',
    gets: [25703, 25703, 0, 25703, 25703, 25704],
    run: async thief => {
      const strategy = byPhone(phone, await thief.codeTo(phone));
      const change = async (old: string) =>
        thief.user.call(commands.SafeBoxPasswordMod, {
          old_safe_key: await thief.keyOf(old),
          new_safe_key: await thief.keyOf('mine'),
        });
      const bind = async (safe_key: string) =>
        thief.user.call(commands.SafeBoxSetSafeStrategy, {
          key_type: 0,
          safe_key,
          safe_strategy: strategy,
        });
      return codesOf([
        () => change('a'),
        async () => bind(await thief.keyOf('b')),
        async () => expect(await thief.unlock('c')).toBe(2),
        () => change('d'),
        () => change('e'),
        () => change(password),
      ]);
    },
  },
  {
    tries: 'a key that is too old, of another account or altered',
    gets: [25715, 25715, 25716],
    run: async (thief, owner) => {
      const old = await owner.keyOf(password, { ageMs: 30 * minutes });
      const foreign = await owner.keyOf(password, { uid: '700001' });
      const altered = (await owner.keyOf(password)).replace(/.$/, last => (last === '0' ? '1' : '0'));
      return codesOf(
        [old, foreign, altered].map(
          safe_key => () => thief.user.call(commands.SafeBoxPasswordVerify, { safe_key }),
        ),
      );
    },
  },
  {
    tries: 'to get at the independent password',
    gets: [0, 1901, ...Array(10).fill(1902), 1905],
    run: thief => {
      const { PwdAdd, PwdDelete, PwdModify, PwdVerify } = harbelPwd;
      const [right, wrong] = [md5Of('right'), md5Of('wrong')];
      return codesOf([
        () => thief.user.call(PwdAdd, { pwd_md5: right }),
        () => thief.user.call(PwdAdd, { pwd_md5: wrong }),
        ...Array(8).fill(() => thief.user.call(PwdVerify, { pwd_md5: wrong })),
        () => thief.user.call(PwdDelete, { pwd_md5: wrong }),
        () => thief.user.call(PwdModify, { old_pwd_md5: wrong, new_pwd_md5: wrong }),
        () => thief.user.call(PwdDelete, { pwd_md5: right }),
      ]);
    },
  },
];

const reset = async (box: SafeBoxClient, safe_strategy?: SafeWireStrategy) =>
  box.user.call(commands.SafeBoxPasswordSet, {
    safe_key: await box.keyOf('mine'),
    reset_password: true,
    ...(safe_strategy && { safe_strategy }),
  });

const codeOf = (answer: Promise<unknown>): Promise<number> =>
  answer.then(
    () => 0,
    error => error.code ?? error,
  );

async function codesOf(steps: (() => Promise<unknown>)[]): Promise<number[]> {
  const codes = [];
  for (const step of steps) codes.push(await codeOf(step()));
  return codes;
}

test.each(attempts)('who has only the cookies tries $tries and gets $gets', async ({ run, gets }) => {
  const box = await owner();
  const thief = thiefOf(box);
  try {
    const answer = run(thief, box);
    expect(Array.isArray(gets) ? await answer : await codeOf(answer)).toEqual(gets);
  } finally {
    await later(0);
  }
});

test('in the box nothing happens without the token of an unlock that is live, and the own session’s', async () => {
  const box = await owner();
  const thief = thiefOf(box);
  const other = await owner();
  const elsewhere = new SafeBoxClient(cloud.client());
  await elsewhere.user.signIn(Number(box.user.cookies.get('uid')));
  const ended = box.token;
  await later(31 * minutes);
  await box.unlock(password);
  const { file_id } = await box.upload('told.svg', picture);
  const { address, cookie } = await box.linkTo(file_id);
  const { thumb_url = '' } = (await box.list()).file_list[0]!;
  const looks = async () => [
    (await thief.user.ask(address, { headers: { cookie } })).status,
    (await thief.user.ask(thumb_url)).status,
  ];
  expect(await looks()).toEqual([200, 200]);
  expect((await thief.user.ask(thumb_url)).headers['cache-control']).toBe('no-store');
  // Addresses get into logs, where they must neither tell a name nor open anything.
  for (const link of [address, thumb_url].map(each => each.split('/').at(-1)!)) {
    expect(Buffer.from(link, 'base64url').toString()).not.toContain('told');
    expect(cloud.lines.join()).not.toContain(link);
  }

  const inside = [
    commands.SafeBoxDirFileBatchList,
    commands.SafeBoxFileUpload,
    commands.SafeBoxFileBatchDownload,
    commands.SafeBoxDirFileBatchDel,
    commands.SafeBoxDirCreate,
    commands.SafeBoxFileRename,
    commands.SafeBoxDirAttrModify,
    commands.SafeBoxDirFileBatchMove,
    commands.SafeBoxMoveOut,
  ];
  const tries = [
    ...['', newKey(), ended, other.token].map(token => ({ user: thief.user, token })),
    { user: elsewhere.user, token: box.token },
  ];
  for (const command of inside) {
    const request = (safe_token: string) => ({ safe_token, safe_req: {} }) as never;
    const codes = tries.map(({ user, token }) => codeOf(user.call(command, request(token))));
    expect.soft(await Promise.all(codes), command.name).toEqual(Array(5).fill(25707));
  }
  await later(62 * minutes);
  expect(await looks()).toEqual([403, 403]);
  await later(0);
});

test('what lies in the box is nowhere else, and never was', async () => {
  const box = await owner();
  const user = Object.assign(box.user, {
    main: (await box.user.call(drive.DiskUserInfoGet, {})).main_dir_key,
  });
  const own = { folder: user.main, inner: await createFolder(user, user.main, 'inner'), told: '' };
  const put = (name: string, folder = user.main) => uploadFile(user, { folder, name, content: picture });
  own.told = (await put('told.svg', own.inner)).file_id;
  // All that could still lead there afterwards.
  const share = { note_list: [], share_type: 0, share_name: '' };
  const { raw_url } = await user.call(harbelShare.HarbelShareAddV2, {
    ...share,
    dir_list: [{ dir_key: own.inner, pdir_key: '' }],
    file_list: [{ file_id: own.told, pdir_key: '' }],
  });
  const inbox = await user.call(harbelFileInboxClient.HarbelInboxAdd, {
    dir_item: { ppdir_key: '', pdir_key: '', dir_key: own.inner },
  });
  const file = { ppdir_key: '', pdir_key: '', file_id: own.told, filename: '' };
  await user.call(drive.DiskFileStarSet, { file: [file], add_star: true, to_modify_mtime: false });
  const late = Buffer.from('late');
  const upload = new UploadClient(user, (await askToUpload(user, own.inner, 'l', late)).check_key!);
  const { channels } = await upload.open(late, 9);
  await upload.send(0, channels![0]!, late);
  const download = (await user.call(drive.DiskFileBatchDownload, { file_list: [file], download_type: 0 }))
    .file_list[0]!;
  const { thumb_url = '' } = (
    await user.call(drive.DiskDirFileInfoList, {
      dir_key: own.inner,
      load_type: 1,
      get_abstract_url: true,
    })
  ).FileItem_items[0]!;
  const lists = async () => {
    const search = { local_context: '', type: 0, suffix: 0, count: 9 } as const;
    const library = { sort_type: 3, is_desc_order: true, count: 9, local_version: '' };
    const page = { start: 0, count: 9, sort_field: 0, reverse_order: false };
    return JSON.stringify([
      await user.call(drive.DiskDirFileInfoList, { dir_key: user.main, load_type: 1 }),
      await user.call(harbelFileSearch.FileSearchbyKeyWord, { ...search, key_word: 'tol' }),
      await user.call(harbelFileSearch.FileSearchbyKeyWord, { ...search, key_word: 'inne' }),
      await user.call(harbelFileLibClient.LibNewPageListGet, { lib_id: 2, ...library }),
      await user.call(harbelFileLibClient.LibGetPicGroup, {}),
      await user.call(harbelFileLibClient.LibInfoListGet, {
        ...library,
        lib_id: 101,
        group_id: 0,
        load_type: 1,
      }),
      await user.call(harbelRecentFeedClient.GetRecentFeedDayList, { local_version: '', load_type: 1 }),
      await user.call(drive.DiskRecycleList, page),
      (await user.ask(raw_url)).body,
      (await user.ask(inbox.raw_url)).body,
    ]);
  };
  expect((await lists()).match(/told|inner/g)!.length).toBeGreaterThan(9);

  await box.moveIn([], [own.inner]);
  expect(await lists()).not.toMatch(/told|inner/);
  const bearer = { headers: { cookie: `${download.cookie_name}=${download.cookie_value}` } };
  expect((await user.ask(download.download_url!, bearer)).status).toBe(403);
  expect((await user.ask(thumb_url)).status).toBe(404);
  expect(await upload.commit()).toMatchObject({ ret: 1019 });

  const keys = { ...own, owner: Number(user.cookies.get('uid')), folder: box.main };
  const group = new GroupClient(user, box.main, keys.owner);
  await expectRefusals({
    ...driveCommands(user, keys),
    ...visitCommands(user, keys, picture),
    'list as a group': () => group.list(),
    'leave as a group': () => group.leave(),
    'rename as in a group': () => group.rename(own.told, 'x'),
    'remove as in a group': () => group.remove(own.told),
    'copy out as from a group': () => group.copyOut([own.told], user.main),
    'copy into a group': async () => (await GroupClient.create(user, 'x')).copyIn([own.told]),
    'invite as to a group': () => group.invite(),
    'move in again': () => box.moveIn([own.told]),
    'move in a photo’s album': () =>
      user.call(harbelFileLibClient.LibSetGroupCover, { group_id: 0, ...file }),
  });
  // What is gone counts as deleted, and nothing tells this file from one that is.
  await user.call(drive.DiskDirFileBatchDeleteEx, { dir_list: [], file_list: [file] });
  expect((await askToUpload(user, user.main, 'x', picture)).file_exist).toBe(false);
  expect(await box.names(own.inner)).toEqual(['told.svg']);
});

test('who starts the cloud anew gains no tries, and an open box stays open', async () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'harbel-cloud-'));
  const start = () => runCloud({ folder, port: 0, log() {} });
  const first = await start();
  const user = new CloudClient(first.port);
  await user.signIn(demo);
  const box = await new SafeBoxClient(user).setUp(password);
  for (const left of [4, 3, 2, 1, 0]) expect(await box.unlock('wrong')).toBe(left);
  first.stop();
  user.close();
  const { stop } = await start();
  await expect(box.unlock(password)).rejects.toMatchObject({ code: 25704 });
  expect(await box.names()).toEqual([]);
  await user.control('PUT', 'clock', { aheadMs: 24 * 60 * minutes });
  expect(await box.unlock(password)).toBeUndefined();
  stop();
  rmSync(folder, { recursive: true });
});
