/** How the host and the player program talk: in frames, each a header and a JSON text `{ cmd, data }`. */

export const PlayerFrameType = { LOGIN: 0x1001, VIDEO_PLAY: 0x1002 };

export const PlayerFrameFlag = { RESPONSE: 0, REQUEST: 1 };

export const PlayerCommand = {
  NOTIFY_LOGIN_INFO: 0x5001,
  REQUEST_PLAY_VIDEO: 0x3001,
  REQUEST_VIDEO_CLOSE: 0x3002,
  VIDEO_OPEN_URL: 0x6002,
};

/** With this exit code the program says that nothing on this machine can show films. */
export const nothingPlays = 127;

export interface PlayerFrame {
  type: number;
  /** An answer has the one of its request. */
  id: number;
  flag: number;
  data: string;
}

/** The frame's length, type and id, four bytes that nobody uses, and the flag. */
export const headerLength = 17;

export function encodePlayerFrame({ id, type, flag, data }: PlayerFrame): Buffer {
  const text = Buffer.from(data);
  const header = Buffer.alloc(headerLength);
  header.writeUInt32LE(headerLength + text.length, 0);
  header.writeUInt32LE(type, 4);
  header.writeUInt32LE(id, 8);
  header.writeUInt8(flag, 16);
  return Buffer.concat([header, text]);
}

export function decodePlayerFrame(bytes: Buffer): PlayerFrame {
  if (bytes.length < headerLength) {
    throw new Error(`[IPCProtocol] frame too short: ${bytes.length} < ${headerLength}`);
  }
  return {
    type: bytes.readUInt32LE(4),
    id: bytes.readUInt32LE(8),
    flag: bytes.readUInt8(16),
    data: bytes.toString('utf8', headerLength),
  };
}
