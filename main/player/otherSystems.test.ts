import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { connect } from 'node:net';
import { homedir, tmpdir } from 'node:os';
import path from 'node:path';
import { text } from 'node:stream/consumers';
import { expect, test } from 'vitest';
import { encodePlayerFrame, type PlayerFrame } from './IPCProtocol';
import { IPCStream } from './IPCStream';
import { buildPlayerLoginInfo, servePlayerLogin } from './playerLogin';
import { playerPlaceOf } from './playerPlace';

const native = '/client/src/native/player/bin';

test.each<{ platform: NodeJS.Platform; arch: string; place: object }>([
  {
    platform: 'darwin',
    arch: 'arm64',
    place: {
      command: [`${native}/mac/arm64/REZedodo4Red.app/Contents/MacOS/REZedodo4Red`],
      address: path.join(homedir(), 'Library/Application Support/Harbel/player.sock'),
    },
  },
  {
    platform: 'win32',
    arch: 'x64',
    place: {
      command: [`${native}/win32/Bin/HarbelVideoPlay.exe`],
      address: '\\\\.\\pipe\\DF158B56-075D-45DF-A4C8-772B3E009BC9.HarbelConnectPipname',
      loginAddress: '\\\\.\\pipe\\7502BE4A-ADB1-4858-A002-521EA0058954.HarbelConnectPipname',
    },
  },
])('on $platform the player is where it always was', ({ place, ...system }) =>
  expect(playerPlaceOf({ application: '/client', userData: '', program: '', ...system })).toEqual(place),
);

test('the player alone hears who is signed in, when it connects and whenever it asks', async () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'harbel-login-'));
  const address = path.join(folder, 'login.sock');
  const credential = { uid: '7', uidKey: 'key', harbelZtOpenid: 'id', savedAt: 1 };
  const server = servePlayerLogin(address, 'word', () => buildPlayerLoginInfo(credential));
  await once(server, 'listening');
  const other = connect(address);
  other.write('sword');
  expect(await text(other)).toBe('');
  const player = connect(address);
  player.write('word');
  const heard: PlayerFrame[] = [];
  player.pipe(new IPCStream(frame => heard.push(frame)));
  player.write(encodePlayerFrame({ id: 5, type: 0x1001, flag: 1, data: '{}' }));
  const data = JSON.stringify({
    cmd: 0x5001,
    data: { uin: 7, uid: 7, loginType: 'zt', openid: 'id', web_st: 'key' },
  });
  await expect
    .poll(() => heard)
    .toEqual([
      { id: 1, type: 0x1001, flag: 1, data },
      { id: 5, type: 0x1001, flag: 0, data },
    ]);
  player.destroy();
  server.close();
  rmSync(folder, { recursive: true });
});
