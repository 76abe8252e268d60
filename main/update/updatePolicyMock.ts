import type { UpdatePolicy } from '../../common/updatePolicy';

/** The policy of a development scenario, by its name; any other name gives the one of every day. */
export function updatePolicyMock(
  runningVersion: string,
  scenario: string,
  { downloadUrl, targetVersion = '6.0.0' }: { downloadUrl: string; targetVersion?: string },
): UpdatePolicy {
  const serverTime = Date.now();
  const base: UpdatePolicy = {
    contractVersion: 1,
    serverTime,
    disabled: false,
    minVersion: '0.0.0',
    forceUpdate: false,
    expireAt: 0,
    latestVersion: runningVersion,
    downloadUrl: '',
    rollout: 0,
  };
  const newer = { ...base, latestVersion: targetVersion, downloadUrl };
  switch (scenario.trim()) {
    case 'rollout':
      return { ...newer, releaseNotes: '修复若干问题，优化传输稳定性。', rollout: 100 };
    case 'force-update':
      return { ...newer, forceUpdate: true, releaseNotes: '修复安全漏洞，请立即更新。' };
    case 'min-version':
      return { ...newer, minVersion: targetVersion, releaseNotes: '当前版本已不再支持，请升级后继续使用。' };
    case 'expired':
      return { ...newer, expireAt: serverTime - 1 };
    case 'disabled':
      return { ...base, disabled: true };
    case 'fetch-failed':
      throw new Error('[updatePolicyMock] 模拟策略拉取失败（验证离线宽限）');
    default:
      return base;
  }
}
