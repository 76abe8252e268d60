import { expect, test } from 'vitest';
import { toUserInfoReply } from './UserApi';

const end = Date.UTC(2030, 0);

test.each([end, end / 1000])('a membership ends in 2030, told as %d', told => {
  const vip = { harbel_end_time: told, super_vip_end_time: told };
  const { vipInfo } = toUserInfoReply({ harbel_vip_info: vip });
  expect(vipInfo).toMatchObject({ vipEndTime: end, superVipEndTime: end });
});

test('flags that come as numbers are read as flags', () => {
  const flag = 1 as unknown as boolean;
  const info = toUserInfoReply({ is_pwd_open: flag, harbel_vip_info: { super_vip: flag } });
  expect(info).toMatchObject({ isPwdOpen: true, vipInfo: { isSuperVip: true, isVip: false } });
});

test('a tier above the second counts as that', () => {
  expect(toUserInfoReply({ harbel_flag: 3 })).toMatchObject({ vipType: 2 });
});

test('an account without a main folder has its files in the root', () => {
  expect(toUserInfoReply({ root_dir_key: 'r' })).toMatchObject({ mainDirKey: 'r' });
});

test('an empty address of the avatar leaves room for the other one', () => {
  const told = { https_head_img_url: '', head_img_url: 'http://a.test/1' };
  expect(toUserInfoReply(told)).toMatchObject({ avatarUrl: 'http://a.test/1' });
});
