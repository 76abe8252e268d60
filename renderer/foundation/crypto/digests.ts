import { md5, sha1 } from '@noble/hashes/legacy.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';

const pieceLength = 65_536;

// Old digests, but the service compares these very values.

/** Piece by piece: some texts hold megabytes of pictures, and copies of that length take longer than the digest. */
export function md5Bytes(text: string): Uint8Array {
  const digest = md5.create();
  for (let start = 0, end = 0; start < text.length; start = end) {
    end = start + pieceLength;
    // Letters that take two places must not be torn apart.
    if (/[\uD800-\uDBFF]/.test(text.charAt(end - 1))) end--;
    digest.update(utf8ToBytes(text.slice(start, end)));
  }
  return digest.digest();
}
export const md5Hex = (text: string) => bytesToHex(md5Bytes(text));
export const sha1Hex = (text: string) => bytesToHex(sha1(utf8ToBytes(text)));
