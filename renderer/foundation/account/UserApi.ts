import { millisecondsOf } from '../../../common/millisecondsOf';
import type { Loose } from '../../../common/wire/command';
import { type ConfigItem, harbelCloudConfig } from '../../../common/wire/harbelCloudConfig';
import { harbelOrdiskClient, type UserInfoAnswer } from '../../../common/wire/harbelOrdiskClient';
import { harbelPwd } from '../../../common/wire/harbelPwd';
import { DomainError } from '../errors';
import { translate } from '../i18n/i18n';
import type { RequestService } from '../request/RequestService';
import type { UserInfo } from './records';

export interface UserInfoReply extends Omit<UserInfo, 'vipDetail'> {
  uin?: string;
  vipInfo: UserInfo['vipDetail'];
}

export interface PwdVerification {
  csSig: string;
  pwdToken: string;
}

/** Commands on the account itself. */
export class UserApi {
  constructor(
    private readonly request: Pick<RequestService, 'webapp'>,
    private readonly options: { requireWebSession?: boolean } = {},
  ) {}

  async getUserInfo(): Promise<UserInfoReply> {
    const reply = await this.request.webapp({
      ...harbelOrdiskClient.DiskUserInfoGet,
      data: {
        is_get_upload_flow_flag: true,
        is_get_high_speed_flow_info: true,
        is_get_harbel_flag: true,
        is_get_user_reward_info: true,
        is_get_space_clean_info: true,
      },
    });
    const isComplete =
      toUin(reply.uin) && isText(reply.root_dir_key) && typeof reply.is_pwd_open === 'boolean';
    if (this.options.requireWebSession && !isComplete) {
      throw new DomainError({
        code: 'auth/web_session_invalid',
        message: translate('服务端登录信息不完整，请重新登录'),
      });
    }
    return toUserInfoReply(reply);
  }

  async cloudConfigGet(keys: string[]): Promise<{ items: ConfigItem[] }> {
    const { item = [] } = await this.request.webapp({
      ...harbelCloudConfig.CloudConfigGet,
      data: { item: keys.map(key => ({ key })) },
    });
    return { items: item.map(({ key = '', value = '' }) => ({ key, value })) };
  }

  async cloudConfigSet(items: ConfigItem[]): Promise<void> {
    await this.request.webapp({ ...harbelCloudConfig.CloudConfigSet, data: { item: items } });
  }

  async verifyPwd(pwdMd5: string, isGetPwdToken = false): Promise<PwdVerification> {
    const { requireWebSession = false } = this.options;
    const { cs_sig: csSig = '', pwd_token: pwdToken = '' } = await this.request.webapp({
      ...harbelPwd.PwdVerify,
      data: { pwd_md5: pwdMd5, is_get_pwd_token: requireWebSession || isGetPwdToken },
    });
    if (requireWebSession && !isText(pwdToken)) {
      throw new DomainError({
        code: 'auth/web_password_token_missing',
        message: translate('独立密码验证未完成，请重试'),
      });
    }
    return { csSig, pwdToken };
  }
}

const isText = (value: unknown) => typeof value === 'string' && value.trim() !== '';

/** Account numbers come as texts or as numbers; what could be neither is left out. */
function toUin(value: unknown): string | undefined {
  if (typeof value === 'string') return /^[1-9]\d*$/.test(value) ? value : undefined;
  return Number.isSafeInteger(value) && (value as number) > 0 ? String(value) : undefined;
}

export function toUserInfo({ uin: _uin, vipInfo: vipDetail, ...rest }: UserInfoReply): UserInfo {
  return { ...rest, vipDetail };
}

export function toUserInfoReply(reply: Loose<UserInfoAnswer>): UserInfoReply {
  const clean = reply.space_clean_info ?? {};
  const vip = reply.harbel_vip_info ?? {};
  const flow = reply.high_speed_flow_info ?? {};
  const uin = toUin(reply.uin);
  return {
    ...(uin && { uin }),
    rootDirKey: reply.root_dir_key ?? '',
    // Some accounts have their files right in the root.
    mainDirKey: reply.main_dir_key || reply.root_dir_key || '',
    nickName: reply.nick_name ?? '',
    avatarUrl: reply.https_head_img_url || reply.head_img_url || '',
    usedSpace: reply.used_space ?? 0,
    totalSpace: reply.total_space ?? 0,
    fileTotal: reply.file_total ?? 0,
    dirTotal: reply.dir_total ?? 0,
    pageSize: reply.page_size ?? 0,
    // There are higher tiers than the two that people are shown.
    vipType: Math.min(reply.harbel_flag || (vip.super_vip ? 2 : vip.harbel_vip ? 1 : 0), 2),
    // Some services write flags as numbers. The host, and what is kept of the account, know only true and false.
    isPwdOpen: Boolean(reply.is_pwd_open),
    spaceCleanInfo: {
      userStatus: clean.user_status ?? 0,
      leftCleaningDays: clean.left_cleaning_days ?? 0,
      leftFrozenDays: clean.left_frozen_days ?? 0,
    },
    vipInfo: {
      isVip: Boolean(vip.harbel_vip),
      isSuperVip: Boolean(vip.super_vip),
      oldVip: Boolean(vip.old_harbel_vip),
      oldSuperVip: Boolean(vip.old_super_vip),
      vipEndTime: millisecondsOf(vip.harbel_end_time),
      superVipEndTime: millisecondsOf(vip.super_vip_end_time),
      vipLevel: vip.harbel_vip_level_info?.level ?? 0,
      isYearVip: Boolean(vip.year_vip),
    },
    highSpeedFlowInfo: {
      totalFlowSize: flow.total_flow_size ?? 0,
      usedFlowSize: flow.used_flow_size ?? 0,
    },
  };
}
