import { md5, sha1 } from '@noble/hashes/legacy.js';
import { bytesToHex } from '@noble/hashes/utils.js';

/** The package's own way copies them once more, and a note may be megabytes long. */
const utf8ToBytes = (text: string) => new TextEncoder().encode(text);

// Old digests, but the service compares these very values.
export const md5Bytes = (text: string) => md5(utf8ToBytes(text));
export const md5Hex = (text: string) => bytesToHex(md5Bytes(text));
export const sha1Hex = (text: string) => bytesToHex(sha1(utf8ToBytes(text)));
