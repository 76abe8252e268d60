import { createServer, type Server } from 'node:net';
import { pipeline } from 'node:stream';
import type { CredentialRecord } from '../../common/credential';
import { createMainLogger } from '../log/logger';
import { beginsWith } from './beginsWith';
import { encodePlayerFrame, PlayerCommand, PlayerFrameFlag, PlayerFrameType } from './IPCProtocol';
import { IPCStream } from './IPCStream';

const log = createMainLogger('PlayerManager');

export type PlayerLoginInfo = ReturnType<typeof buildPlayerLoginInfo>;

const toAccountNumber = (value: string | undefined) => (Number.isFinite(Number(value)) ? Number(value) : 0);

/** The signed-in account as the player knows it. */
export function buildPlayerLoginInfo(credential: CredentialRecord | null) {
  if (!credential) return { uin: 0 };
  const { uid, uin, uidKey } = credential;
  const { harbelYelkOpenid, harbelYelkAccessToken, harbelZtOpenid, harbelZtAccessToken } = credential;
  const loginType =
    harbelYelkAccessToken || harbelYelkOpenid
      ? 'yelk'
      : harbelZtAccessToken || harbelZtOpenid
        ? 'zt'
        : undefined;
  return {
    uin: toAccountNumber(uin || uid),
    uid: toAccountNumber(uid),
    loginType,
    openid: harbelYelkOpenid || harbelZtOpenid,
    accessToken: harbelYelkAccessToken || harbelZtAccessToken,
    web_st: uidKey,
  };
}

/** Tells the player, which knows the word, who is signed in when it connects, and again whenever it asks. */
export function servePlayerLogin(address: string, word: string, loginInfo: () => PlayerLoginInfo): Server {
  const server = createServer(async socket => {
    socket.on('error', () => {});
    if (!(await beginsWith(word, socket))) {
      log.warn('[IPCService] a connection to the login pipe was refused: it is not the player’s');
      socket.destroy();
      return;
    }
    log.info('[IPCService] ✅ player connected to login pipe');
    const tell = (id: number, flag: number) => {
      const data = JSON.stringify({ cmd: PlayerCommand.NOTIFY_LOGIN_INFO, data: loginInfo() });
      socket.write(encodePlayerFrame({ id, type: PlayerFrameType.LOGIN, flag, data }));
    };
    const cutter = new IPCStream(({ id, flag }) => {
      if (flag === PlayerFrameFlag.REQUEST) tell(id, PlayerFrameFlag.RESPONSE);
    });
    pipeline(socket, cutter, () => socket.destroy());
    tell(1, PlayerFrameFlag.REQUEST);
  });
  server.on('error', error => log.warn('[IPCService] login pipe server error:', error));
  return server.listen(address);
}
