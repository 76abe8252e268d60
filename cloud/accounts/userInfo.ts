import type { UserInfoAnswer } from '../../common/wire/harbelOrdiskClient';
import type { Cloud } from '../Cloud';
import type { Account, AccountInfo } from '../store/AccountTable';

const gigabyte = 1024 ** 3;
const year = 365 * 24 * 60 * 60 * 1000;

/** Of an account whose files fit. */
export const normalSpace = { user_status: 0, left_cleaning_days: 0, left_frozen_days: 0 };

export type Tier = 'none' | 'member' | 'superMember';

/** What a membership of a year brings, or its end. */
export function membership(
  tier: Tier,
  now: number,
  old?: AccountInfo,
): Omit<AccountInfo, 'nick_name' | 'page_size'> {
  const vip = old?.harbel_vip_info;
  const [isMember, isSuper] = [tier !== 'none', tier === 'superMember'];
  const end = (running: boolean, before = 0) =>
    running ? Math.max(before, now) + year : Math.min(before, now);
  return {
    total_space: { none: 10, member: 2 * 1024, superMember: 6 * 1024 }[tier] * gigabyte,
    harbel_flag: { none: 0, member: 1, superMember: 2 }[tier],
    space_clean_info: old?.space_clean_info ?? normalSpace,
    harbel_vip_info: {
      harbel_vip: isMember,
      super_vip: isSuper,
      old_harbel_vip: !isMember && Boolean(vip?.harbel_vip || vip?.old_harbel_vip),
      old_super_vip: !isSuper && Boolean(vip?.super_vip || vip?.old_super_vip),
      harbel_end_time: end(isMember, vip?.harbel_end_time),
      super_vip_end_time: end(isSuper, vip?.super_vip_end_time),
      harbel_vip_level_info: { level: isMember ? 3 : 0 },
      year_vip: isMember,
    },
    high_speed_flow_info: {
      total_flow_size: isMember ? 10 * gigabyte : 0,
      used_flow_size: old?.high_speed_flow_info.used_flow_size ?? 0,
    },
  };
}

/** How others see an account. */
export const faceOf = (
  { uid, info }: Account,
  { config }: Cloud,
): Pick<UserInfoAnswer, 'nick_name' | 'https_head_img_url'> => ({
  nick_name: info.nick_name,
  https_head_img_url: info.https_head_img_url ?? `${config.siteAddress}/avatar/${uid}.png`,
});

export function userInfoOf(account: Account, cloud: Cloud): UserInfoAnswer {
  const { uid, root, main, info, hasPassword } = account;
  const { store } = cloud;
  const all = store.nodes.get(root)!;
  const used_space = all.size + store.drive.sizeBeside(uid);
  // Whoever has made room in time has nothing to fear any more.
  const isSettled = info.space_clean_info.user_status === 1 && used_space < info.total_space;
  return {
    uin: String(uid),
    root_dir_key: root,
    main_dir_key: main,
    ...faceOf(account, cloud),
    used_space,
    file_total: all.file_count,
    // The main folder is not one that a user has made.
    dir_total: all.dir_count - 1,
    is_pwd_open: hasPassword,
    ...info,
    ...(isSettled && { space_clean_info: normalSpace }),
  };
}
