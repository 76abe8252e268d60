import { expect, test } from 'vitest';
import { adsIn } from './AdsApi';
import { adsIdentityOf } from './adsIdentity';

const raw = {
  iAdId: 77,
  traceinfo: 't77',
  argList: { img: 'http://a/77.png', link: 'http://a/vip', text: '半价' },
};
const ad = {
  adId: '77',
  traceInfo: 't77',
  imageUrl: 'http://a/77.png',
  linkUrl: 'http://a/vip',
  text: '半价',
};
const emptyAd = { adId: '', traceInfo: '', imageUrl: '', linkUrl: '', text: '' };
const answer = (lst: unknown, code = 0) => ({ code, data: { mapAds: { 1444: { lst } } } });

test.each([
  { when: 'all is there', from: answer([raw]), ads: [ad] },
  {
    when: 'fields are missing or strange',
    from: answer([{ argList: { img: 1 } }, null]),
    ads: [emptyAd, emptyAd],
  },
  { when: 'the platform refuses', from: answer([raw], 1), ads: [] },
  { when: 'the position has none', from: { code: 0, data: { mapAds: {} } }, ads: [] },
  { when: 'nothing came', from: null, ads: [] },
])('the ads are these when $when', ({ from, ads }) => expect(adsIn(from, 1444)).toEqual(ads));

test.each([
  { when: 'signed in', uin: '700001', cookies: { uid: '5' }, uid: 700001 },
  { when: 'with a cookie of the service', cookies: { uin: 'o0012345' }, uid: 12345 },
  { when: 'with a provider alone', credential: { harbelYelkOpenid: 'y1' }, uid: 'y1' },
  { when: 'a stranger', uid: undefined },
])('somebody $when is $uid to the ad platform', async ({ uin = '', cookies = {}, credential, uid }) => {
  const identity = await adsIdentityOf({
    uin,
    readCookie: name => (cookies as Record<string, string>)[name],
    getCredential: async () => (credential ? { uid: '', uidKey: '', ...credential } : null) as never,
  });
  expect(identity?.uid).toBe(uid);
});
