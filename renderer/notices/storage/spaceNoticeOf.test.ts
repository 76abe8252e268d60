import { expect, test } from 'vitest';
import type { UserInfo } from '../../foundation/account/records';
import { isUploadRefused, spaceNoticeOf } from './spaceNoticeOf';

const now = Date.UTC(2026, 5, 1);
const day = 86_400_000;

interface Case {
  status?: number;
  used?: number;
  total?: number;
  /** In days. */
  endedBefore?: number;
  vipType?: number;
}

function infoOf({ status = 0, used = 50, total = 100, endedBefore, vipType = 0 }: Case): UserInfo {
  const vipEndTime = endedBefore === undefined ? 0 : now - endedBefore * day;
  return {
    usedSpace: used,
    totalSpace: total,
    vipType,
    spaceCleanInfo: { userStatus: status, leftCleaningDays: 7, leftFrozenDays: 20 },
    vipDetail: { isVip: false, isSuperVip: false, vipEndTime, superVipEndTime: 0 },
  } as UserInfo;
}

test.each<[Case, ReturnType<typeof spaceNoticeOf>]>([
  [{}, undefined],
  [{ endedBefore: 10 }, undefined],
  [{ used: 100 }, { kind: 'full', isSuperMember: false }],
  [
    { used: 100, vipType: 2 },
    { kind: 'full', isSuperMember: true },
  ],
  [{ used: 100, total: 0 }, undefined],
  [{ status: 1 }, { kind: 'overQuota', leftDays: 7 }],
  [
    { status: 1, endedBefore: -100 },
    { kind: 'overQuota', leftDays: 7 },
  ],
  [{ status: 1, endedBefore: 0.5 }, { kind: 'expired' }],
  [{ status: 1, endedBefore: 60.9 }, { kind: 'expired' }],
  [
    { status: 1, endedBefore: 61 },
    { kind: 'warning', daysUntilFrozen: 59 },
  ],
  [
    { status: 1, endedBefore: 120 },
    { kind: 'warning', daysUntilFrozen: 0 },
  ],
  [
    { status: 1, endedBefore: 150 },
    { kind: 'danger', daysUntilFrozen: 30 },
  ],
  [
    { status: 1, endedBefore: 181 },
    { kind: 'overQuota', leftDays: 7 },
  ],
  [
    { status: 2, used: 100, endedBefore: 30 },
    { kind: 'frozen', leftDays: 20 },
  ],
  [{ status: 3, used: 100 }, undefined],
])('of %j an account is told %j', (account, notice) => {
  expect(spaceNoticeOf(infoOf(account), now)).toEqual(notice);
});

test.each<[Case, boolean]>([
  [{ status: 1, used: 100 }, true],
  [{ status: 1, used: 99 }, false],
  [{ status: 0, used: 100 }, false],
])('of %j an upload is refused: %s', (account, refused) => {
  expect(isUploadRefused(infoOf(account))).toBe(refused);
});
