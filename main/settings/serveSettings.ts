import { registerCacheResetHandlers } from './cacheResetHandlers';
import { registerSettingsHandlers } from './settingsHandlers';
import { registerTransferSettingsHandlers } from './transferSettingsHandlers';

type SettingsNeeds = Parameters<typeof registerSettingsHandlers>[0] &
  Parameters<typeof registerTransferSettingsHandlers>[0] &
  Parameters<typeof registerCacheResetHandlers>[0];

export function serveSettings(needs: SettingsNeeds): void {
  registerSettingsHandlers(needs);
  registerTransferSettingsHandlers(needs);
  registerCacheResetHandlers(needs);
}
