import type { GuardDecision } from '../../common/updatePolicy';
import type { ShellWindow } from '../../shell/types';
import { createMainLogger } from '../log/logger';
import type { UpgradeService } from './UpgradeService';

const log = createMainLogger('versionGuardGlue');

/** What start-up does about the guard's decision. False when the client has to quit. */
export async function applyGuardDecision(
  decision: GuardDecision,
  upgradeService: UpgradeService,
  startupWindow?: ShellWindow,
): Promise<boolean> {
  if (decision.kind === 'normal') return true;
  if (decision.kind === 'disabled') {
    await upgradeService.leaveDisabledVersion(startupWindow);
    return false;
  }
  if (!upgradeService.comesByItself(decision)) {
    log.info('[versionGuardGlue] 自动更新已关闭，跳过静默下载:', decision.targetVersion);
    return true;
  }
  upgradeService
    .startSilentUpdate(decision)
    .catch(error => log.error('[versionGuardGlue] mandatory preparation failed', error));
  return true;
}
