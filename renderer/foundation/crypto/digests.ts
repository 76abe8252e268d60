import { md5, sha1 } from '@noble/hashes/legacy.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';

// Old digests, but the service compares these very values.
export const md5Bytes = (text: string) => md5(utf8ToBytes(text));
export const md5Hex = (text: string) => bytesToHex(md5Bytes(text));
export const sha1Hex = (text: string) => bytesToHex(sha1(utf8ToBytes(text)));
