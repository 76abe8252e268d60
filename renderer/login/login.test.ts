import { expect, test } from 'vitest';
import { makeConfig } from '../../common/config';
import { completionOf } from './completionOf';
import { buildYelkSignInUrl, tolvoQrSignInUrl } from './signInAddresses';

const config = makeConfig(1);
const site = 'http://www.harbel.localhost:1';

test('the providers are asked in their own ways', () => {
  expect(tolvoQrSignInUrl(config)).toBe(
    'http://open.tolvo.localhost:1/connect/qrconnect?appid=tv0123456789abcdef' +
      '&redirect_uri=http%3A%2F%2Fuser.harbel.localhost%3A1%2Flogin%2Fverify_code%3Fg_tk%3D5381' +
      '%26appid%3Dtv0123456789abcdef%26action%3Dweb_login%26callback%3Dharbel' +
      '&response_type=code&scope=snsapi_login&self_redirect=true&state=login&stylelite=1',
  );
  expect(buildYelkSignInUrl(config, 'a b')).toBe(
    'http://graph.yelk.localhost:1/connect/?appid=101234567&redirect_type=self' +
      '&redirect_uri=http%253A%252F%252Fwww.harbel.localhost%253A1%252Fyelk_connect%253Fcallback%253Dyelk_login_ok' +
      '&state=a%20b&color_theme=light',
  );
});

test.each([
  { when: 'a text', origin: site, data: 'zt_login_ok', action: 'zt_login_ok' },
  {
    when: 'an action',
    origin: 'http://user.harbel.localhost:1',
    data: { action: 'yelk_login_ok' },
    action: 'yelk_login_ok',
  },
  { when: 'something else', origin: site, data: { action: 'resize' } },
  { when: 'nothing', origin: site, data: null },
  { when: 'the right word of a stranger', origin: 'http://open.tolvo.localhost:1', data: 'zt_login_ok' },
])('a frame says $when', ({ origin, data, action }) => {
  expect(completionOf({ origin, data }, config)).toBe(action);
});
