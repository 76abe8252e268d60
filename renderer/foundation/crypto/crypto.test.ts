import {
  constants,
  createCipheriv,
  createHash,
  createPublicKey,
  generateKeyPairSync,
  privateDecrypt,
} from 'node:crypto';
import { expect, test } from 'vitest';
import { aesEcbEncryptBase64, md5Bytes, md5Hex, rsaEncryptHex, sha1Hex } from '.';

test.for(['', 'abc', '密码 🔑', `x${'🔑'.repeat(70_000)}`])(
  'the digests of text %# are the usual ones',
  text => {
    expect(md5Hex(text)).toBe(createHash('md5').update(text).digest('hex'));
    expect(sha1Hex(text)).toBe(createHash('sha1').update(text).digest('hex'));
  },
);

test.for([0, 1, 15, 16, 17])('AES of %i bytes is the usual one', length => {
  const plain = new Uint8Array(length).fill(7);
  const key = md5Bytes('key');
  const cipher = createCipheriv('aes-128-ecb', key, null);
  expect(aesEcbEncryptBase64(plain, key)).toBe(
    cipher.update(plain, undefined, 'base64') + cipher.final('base64'),
  );
});

test('AES takes no key of another length', () => {
  expect(() => aesEcbEncryptBase64(new Uint8Array(1), new Uint8Array(32))).toThrow(
    'AES-128 密钥必须为 16 字节',
  );
});

const { publicKey, privateKey } = generateKeyPairSync('rsa', { modulusLength: 1024 });
const pem = publicKey.export({ type: 'spki', format: 'pem' }).toString();

test('the owner of the key reads what was encrypted, which differs each time', async () => {
  const message = JSON.stringify({ password: '密码é', uin: '10001' });
  const [first, second] = await Promise.all([rsaEncryptHex(pem, message), rsaEncryptHex(pem, message)]);
  expect(first).not.toBe(second);
  for (const hex of [first, second]) {
    const key = { key: privateKey, padding: constants.RSA_NO_PADDING };
    const block = privateDecrypt(key, Buffer.from(hex, 'hex'));
    expect([...block.subarray(0, 2)]).toEqual([0, 2]);
    expect(block.subarray(block.indexOf(0, 1) + 1).toString()).toBe(message);
  }
});

test('the longest message fits, leading zeros stay, and a longer message fails', async () => {
  // With the exponent 1 the result is the padded message itself.
  const key = createPublicKey({ key: { ...publicKey.export({ format: 'jwk' }), e: 'AQ' }, format: 'jwk' });
  const plain = key.export({ type: 'spki', format: 'pem' }).toString();
  const hex = await rsaEncryptHex(plain, 'm'.repeat(128 - 11));
  expect(hex).toMatch(/^0002([1-9a-f].|0[1-9a-f]){8}00(6d){117}$/);
  await expect(rsaEncryptHex(plain, 'm'.repeat(128 - 10))).rejects.toThrow('too long');
});

test('a key in another form or cut short is refused', async () => {
  const bare = publicKey.export({ type: 'pkcs1', format: 'pem' }).toString();
  await expect(rsaEncryptHex(bare, 'x')).rejects.toThrow('DER parse: expected tag 0x30, got 0x2 at pos 3');
  const half = pem.split('\n').slice(0, 3).join('\n');
  await expect(rsaEncryptHex(half, 'x')).rejects.toThrow('cut off');
});
