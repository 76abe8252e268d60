import { channels } from '../../bridge/channels';
import type { TransferSettings } from '../../common/settings';
import type { TransferTaskSnapshot } from '../../common/transferTask';
import { transferVipStateOf } from '../foundation/account/membership';
import type { UserScopedStorage } from '../foundation/account/UserScopedStorage';
import { createLogger } from '../foundation/log';
import type { NetworkService } from '../foundation/network/NetworkService';
import type { PlatformAdapter } from '../foundation/platform/PlatformAdapter';
import type { AppStore } from '../foundation/store/appState';
import {
  emitTarrowEvent,
  getTarrowRuntimeHealth,
  resolveClientPlatform,
  sendTarrowNow,
} from '../telemetry/tarrow';
import { TransferDiagRingBuffer } from '../telemetry/transfer/TransferDiagRingBuffer';
import { TransferHealthMonitor } from '../telemetry/transfer/TransferHealthMonitor';
import { TransferJourneyLedger } from '../telemetry/transfer/TransferJourneyLedger';

const log = createLogger('transfer-diag');

interface Needs {
  platform: PlatformAdapter;
  store: AppStore;
  userScopedStorage: UserScopedStorage;
  network: NetworkService;
}

/** Keeps account of how transfers fare, with what the page knows of the account, the network and the settings. */
export class TransferHealth {
  readonly monitor: TransferHealthMonitor;
  private settings?: TransferSettings;
  private proxyEnabled: 'true' | 'false' | 'unknown' = 'unknown';
  private wasExitClean?: boolean;
  private readonly exitIsKnown: Promise<void>;

  constructor(private readonly needs: Needs) {
    const { platform, store, userScopedStorage, network } = needs;
    const { mode, version } = platform.env.get();
    const { ipc } = platform;
    this.exitIsKnown = ipc.invoke(channels.diag.getPreviousCleanExit).then(
      isClean => {
        if (typeof isClean === 'boolean') this.wasExitClean = isClean;
      },
      () => {},
    );
    const ringBuffer = new TransferDiagRingBuffer({
      onDump: dump => log.warn('[tarrow-retro-diag]', dump),
      onMirrorP0: entries => ipc.send(channels.diag.mirrorP0, entries),
    });
    if (mode !== 'production') {
      const __transferDiagDump = (journeyId: string) => ringBuffer.getSnapshot(journeyId);
      Object.assign(globalThis, { __transferDiagDump });
    }
    this.monitor = new TransferHealthMonitor({
      ledger: new TransferJourneyLedger({ storage: userScopedStorage }),
      ringBuffer,
      emitEvent: emitTarrowEvent,
      getRuntimeHealth: getTarrowRuntimeHealth,
      sendNow: sendTarrowNow,
      getPreviousCleanExit: () => this.wasExitClean,
      context: {
        clientPlatform: resolveClientPlatform(),
        osArch: platform.os.arch,
        appVersion: version,
        buildId: globalThis.vdBuild.commit.slice(0, 8),
        appEnv: 'PRODUCTION',
        channel: 'stable',
        sdkVersion: '0.1.11',
        getVipTier() {
          const { info } = store.getState().user;
          if (!info) return 'unknown';
          const { isVip, isSuperVip } = transferVipStateOf(info);
          return isSuperVip ? 'svip' : isVip ? 'vip' : 'non_vip';
        },
        getNetOnline: () => (network.isOnline() ? 'online' : 'offline'),
        getProxyEnabled: () => this.proxyEnabled,
        getSpeedLimited: direction => {
          if (!this.settings) return 'unknown';
          const isLimited = this.settings[`${direction}SpeedLimitType`] === 'limited';
          return isLimited && this.settings[`${direction}SpeedLimitValue`] > 0 ? 'true' : 'false';
        },
        getParallelTasks: direction => {
          const count = this.settings?.[`${direction}ParallelTasks`];
          if (count === -1) return 'auto';
          return count !== undefined && count > 0 ? String(count) : 'unknown';
        },
      },
    });
    this.monitor.startHealthReporting();
    void this.recordProxyState();
    addEventListener('focus', () => void this.recordProxyState());
    network.onStatusChange(isOnline =>
      this.monitor.recordEnvChange('net_change', isOnline ? 'online' : 'offline'),
    );
    ipc.on(channels.diag.powerEvent, event => this.monitor.handleSystemPowerEvent(event));
  }

  readonly noteSettings = (settings: TransferSettings): void => {
    this.settings = settings;
  };

  /** These tasks were under way when the account's client ended. */
  readonly begin = (interrupted: readonly TransferTaskSnapshot[]): void => {
    const { userScopedStorage } = this.needs;
    const uid = userScopedStorage.getUid();
    this.monitor.handleLoginHydrate(interrupted);
    void this.exitIsKnown.then(() => {
      if (userScopedStorage.getUid() === uid) this.monitor.handleRestartInterrupted(interrupted);
    });
  };

  private async recordProxyState(): Promise<void> {
    try {
      const { type } = await this.needs.platform.ipc.invoke(channels.settings.getProxy);
      const state = type === 'none' ? 'false' : 'true';
      if (state === this.proxyEnabled) return;
      this.proxyEnabled = state;
      this.monitor.recordEnvChange('proxy_change', `proxy=${state}`);
    } catch {
      this.proxyEnabled = 'unknown';
    }
  }
}
