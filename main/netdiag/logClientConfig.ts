import { arch, platform, release } from 'node:os';
import { tierNames } from '../../common/netDiag';
import type { SpeedLimitType } from '../../common/settings';
import type { Shell } from '../../shell/types';
import type { SettingsStore } from '../settings/SettingsStore';
import type { TransferMembership } from '../transfer/TransferMembership';
import type { DiagLog } from './DiagLog';
import { explainError } from './explainError';
import { tierOf } from './tiers';

interface ClientConfigNeeds {
  shell: Pick<Shell, 'app' | 'session'>;
  settings: Pick<SettingsStore, 'getTransfer'>;
  membership: Pick<TransferMembership, 'get'>;
  siteAddress: string;
}

const parallel = (count: number) => (count < 0 ? '智能推荐' : `${count} 个`);
const limit = (type: SpeedLimitType, value: number) =>
  type === 'limited' && value > 0 ? `${value} KB/s` : '不限速';

/** The first lines of every run: whoever helps has to know what ran. */
export async function logClientConfig(needs: ClientConfigNeeds, log: DiagLog): Promise<void> {
  const { shell, settings, membership, siteAddress } = needs;
  try {
    const [desktop, runtime, engine] = shell.app.componentVersions();
    const components = [desktop, engine, runtime].map(part => `${part?.name} ${part?.version}`).join(' / ');
    const transfer = settings.getTransfer();
    const proxy = await shell.session.findProxy(siteAddress);
    const lines = [
      '── 客户端配置 ──',
      `客户端：Harbel桌面版 ${shell.app.version}（${components}）`,
      `系统：${platform()} ${release()}（${arch()}）`,
      `传输设置：上传并行 ${parallel(transfer.uploadParallelTasks)}，` +
        `下载并行 ${parallel(transfer.downloadParallelTasks)}，` +
        `上传限速 ${limit(transfer.uploadSpeedLimitType, transfer.uploadSpeedLimitValue)}，` +
        `下载限速 ${limit(transfer.downloadSpeedLimitType, transfer.downloadSpeedLimitValue)}`,
      `会员档：${tierNames[tierOf(membership.get())]}`,
      `系统代理：${proxy === 'DIRECT' ? '直连（未配置系统代理）' : proxy}`,
    ];
    for (const line of lines) log('info', line);
  } catch (error) {
    log('warn', `客户端配置读取失败：${explainError(error)}`);
  }
}
