import { md5, sha1 } from '@noble/hashes/legacy.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';

const pieceLength = 65_536;

// Old digests, but the service compares these very values.

/** Piece by piece: some texts hold megabytes of pictures, and copies of that length take longer than the digest. */
function* md5Steps(text: string): Generator<undefined, Uint8Array> {
  const digest = md5.create();
  for (let start = 0, end = 0; start < text.length; start = end) {
    end = start + pieceLength;
    // Letters that take two places must not be torn apart.
    if (/[\uD800-\uDBFF]/.test(text.charAt(end - 1))) end--;
    digest.update(utf8ToBytes(text.slice(start, end)));
    yield;
  }
  return digest.digest();
}

export function md5Bytes(text: string): Uint8Array {
  const steps = md5Steps(text);
  for (;;) {
    const { done, value } = steps.next();
    if (done) return value;
  }
}

/** Leaves room for other work after each megabyte or so. */
export async function md5HexInTurns(text: string): Promise<string> {
  const steps = md5Steps(text);
  for (let count = 1; ; count++) {
    const { done, value } = steps.next();
    if (done) return bytesToHex(value);
    if (count % 16 === 0) await new Promise(resolve => setTimeout(resolve));
  }
}

export const md5Hex = (text: string) => bytesToHex(md5Bytes(text));
export const sha1Hex = (text: string) => bytesToHex(sha1(utf8ToBytes(text)));
