/*
 * Follows an update from its address to its package: which hosts are accepted, where the feed
 * lies, whether the digest matches and which requests get signed. Refusals are compared by
 * message, which shows that the intended check fired and not an earlier one. The signer gets its
 * credential from a stub, so each case decides whether there is one.
 */
import { expect, test } from 'vitest';
import { verifyPackageHash } from './packageCheck';
import { createVersionRequestSigner, sha256Hex } from './requestSigner';
import { assertTrustedUpdateSource, feedBaseUrl, feedChannel } from './updateSource';

/**
 * Upper case, a trailing space, a blank entry and the placeholder: after normalising, only
 * download.harbel.example is left.
 */
const hosts = ['Download.Harbel.Example ', ' ', 'placeholder'];

test('updates come from trusted hosts alone', () => {
  for (const address of [
    'https://download.harbel.example/a',
    'https://a.download.harbel.example/a',
    'http://download.harbel.localhost:8640/a',
  ]) {
    // The extra entry is what admits the third address, which also shows that plain http passes
    // for a localhost name.
    assertTrustedUpdateSource(address, [...hosts, 'download.harbel.localhost']);
  }
  // A text given to toThrow need only be part of the message, so the last row can state just its
  // end. In that row the familiar name is merely the user part of the address, and the host is
  // what follows the @ sign.
  for (const [address, says] of [
    ['nowhere', '更新源 URL 非法：nowhere'],
    ['http://download.harbel.example/a', '更新源必须使用 HTTPS，实际为 http:'],
    ['https://localhost/a', '更新源指向内网或回环地址，已拒绝：localhost'],
    ['https://10.0.0.5/a', '更新源指向内网或回环地址，已拒绝：10.0.0.5'],
    ['https://172.31.0.1/a', '更新源指向内网或回环地址，已拒绝：172.31.0.1'],
    ['https://[::1]/a', '更新源指向内网或回环地址，已拒绝：[::1]'],
    ['https://[fd00::1]/a', '更新源指向内网或回环地址，已拒绝：[fd00::1]'],
    ['https://203.0.113.7/a', '更新源不允许使用 IP 直连：203.0.113.7'],
    [
      'https://mydownload.harbel.example/a',
      '更新源域名不在白名单内，已拒绝：mydownload.harbel.example（白名单：download.harbel.example）',
    ],
    ['https://download.harbel.example@evil.example/a', '已拒绝：evil.example'],
  ] as const) {
    expect(() => assertTrustedUpdateSource(address, hosts), address).toThrow(says);
  }
  // Dropping the placeholder leaves an empty list, which refuses every host.
  expect(() => assertTrustedUpdateSource('https://a.example', ['placeholder'])).toThrow('白名单：空');
});

test('the feed lies where the manifest is', () => {
  const folder = 'https://a.example/release/mac';
  // The manifest wins over the download, and an empty manifest counts as none. File endings match
  // in any case, slashes at the end are dropped, and a text that is no address comes back as it
  // is.
  for (const [manifest, download, base] of [
    [`${folder}/latest-mac.yml?x=1`, 'https://b.example', folder],
    [undefined, `${folder}/Setup.EXE`, folder],
    ['', `${folder}//`, folder],
    [undefined, undefined, ''],
    ['not an address', undefined, 'not an address'],
  ] as const) {
    expect(feedBaseUrl(manifest, download)).toBe(base);
  }
  // The same file gives latest on darwin, where -mac.yml is cut off, but latest-mac on win32,
  // where only .yml is. The space in the fourth name is encoded as %20, which the pattern for
  // channels refuses.
  for (const [name, platform, channel] of [
    ['latest-mac.yml', 'darwin', 'latest'],
    ['latest-mac.yml', 'win32', 'latest-mac'],
    ['latest.yml', 'linux', undefined],
    ['the latest.yml', 'win32', undefined],
    ['latest.yml', 'darwin', undefined],
  ] as const) {
    expect(feedChannel(`${folder}/${name}`, platform)).toBe(channel);
  }
});

test('a package must be the one that was promised', () => {
  // Sixteen characters four times over make the 64 that a digest needs.
  const digest = '0123456789abcdef'.repeat(4);
  expect(verifyPackageHash(digest, ` ${digest.toUpperCase()} `)).toEqual({ status: 'passed' });
  expect(verifyPackageHash(digest, ' ')).toEqual({ status: 'skipped', reason: 'no-expected-hash' });
  expect(() => verifyPackageHash(digest, digest.slice(1))).toThrow('服务端下发的期望哈希 不是合法的');
  // Only the last character differs, so this also proves that the whole digest is compared,
  // although both shortened forms in the message look the same.
  expect(() => verifyPackageHash(`${digest.slice(0, 63)}0`, digest)).toThrow(
    '安装包哈希校验失败：期望 0123456789ab…，实际 0123456789ab…',
  );
});

test('requests to the version services are signed, and no others', async () => {
  const sign = (url: string, credential?: { uid: string; uidKey?: string }) =>
    createVersionRequestSigner({ appKey: 'key', getCredential: async () => credential }).sign({
      method: 'get',
      url,
    });
  expect(await sign('https://a.example/elsewhere')).toEqual({});
  const headers = await sign('https://a.example/update-service/client/version/policy?a=1', { uid: '7' });
  // This credential has no uidKey, so X-Uid-Key must be missing altogether and not merely be
  // undefined.
  expect(Object.keys(headers)).toEqual(['Authorization', 'X-Timestamp', 'X-Contract-Version', 'X-Uid']);
  expect(headers.Authorization).toMatch(
    /^V1-HMAC-SHA256 Credential=key, SignedHeaders=x-timestamp, Signature=[\da-f]{64}$/,
  );
  // A bare path is signed too, and a missing credential only leaves out the user's headers.
  expect(await sign('/client/version/report')).not.toHaveProperty('X-Uid');
  expect(await sha256Hex('')).toBe('e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855');
});
