import { expect, test } from 'vitest';
import { makeConfig } from '../../common/config';
import { parseCredentialCookies, parseCredentialFromUrl } from './credentialParsers';

const config = makeConfig(1, { userAddress: 'https://user.harbel.test' });
const key = { uid: '7', uidKey: 'a=b' };

test.each([
  {
    when: 'all parameters',
    address:
      'https://user.harbel.test/done?uid=7&uid_key=a%3Db&harbel_zt_openid=o&harbel_yelk_access_token=t&hb_uf=1',
    credential: { ...key, harbelZtOpenid: 'o', harbelYelkAccessToken: 't', hbUf: '1' },
  },
  { when: "the site's host", address: `${config.siteAddress}/?uid=7&uid_key=a%3Db`, credential: key },
  { when: 'no session key', address: 'https://user.harbel.test/?uid=7&uid_key=' },
  { when: "another of the product's hosts", address: 'https://www.harbel.test/?uid=7&uid_key=k' },
  { when: 'a host that only looks alike', address: 'https://user.harbel.test.evil.test/?uid=7&uid_key=k' },
  {
    when: 'a scheme that anybody on the way can change',
    address: 'http://user.harbel.test/?uid=7&uid_key=k',
  },
  { when: 'no address at all', address: 'uid=7&uid_key=k' },
])('an address with $when', ({ address, credential }) => {
  expect(parseCredentialFromUrl(address, config)).toEqual(credential);
});

test.each([
  {
    when: 'attributes, spaces and foreign names',
    setCookies: ['uid=7; Path=/', ' uid_key = a=b ; HttpOnly', 'uin=87', 'theme=dark', 'Secure'],
    credential: { ...key, uin: '87' },
  },
  {
    when: 'a name that comes twice',
    setCookies: ['uid=6', 'uid=7', 'uid_key=a=b'],
    credential: key,
  },
  { when: 'an empty session key', setCookies: ['uid=7', 'uid_key=; Max-Age=0'] },
  { when: 'the session key in an attribute', setCookies: ['uid=7', 'Secure; uid_key=k'] },
])('cookies with $when', ({ setCookies, credential }) => {
  expect(parseCredentialCookies(setCookies)).toEqual(credential);
});
