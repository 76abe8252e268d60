import { ecb } from '@noble/ciphers/aes.js';

const base64Encode = (bytes: Uint8Array) =>
  btoa(Array.from(bytes, byte => String.fromCharCode(byte)).join(''));

/** AES-128 in the form that the web site's sign-in reads: single blocks, filled up as PKCS#7 says. */
export function aesEcbEncryptBase64(plain: Uint8Array, key: Uint8Array): string {
  // The cipher takes longer keys too, and would silently become another one.
  if (key.length !== 16) throw new Error('AES-128 密钥必须为 16 字节');
  return base64Encode(ecb(key).encrypt(plain));
}
