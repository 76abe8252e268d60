import type {} from '../../bridge/page/globals';
import type { TelemetryEventName, TelemetryFieldsOf } from '../../common/telemetry/events';
import { getNetworkMonitor } from '../foundation/network/networkMonitor';
import { OxwellWebClient } from './monitoring-kit';
import { connectPageMonitor } from './pageMonitor';
import { sendByHost } from './sendByHost';
import { type Identity, TelemetryClient } from './TelemetryClient';

/** One for the page, which has one collector: whoever has something to tell finds it here. */
const client = new TelemetryClient({
  storage: {
    getItem: key => localStorage.getItem(key),
    setItem: (key, value) => localStorage.setItem(key, value),
    removeItem: key => localStorage.removeItem(key),
  },
  isOnline: () => getNetworkMonitor().isOnline(),
});

/** The collectors know two platforms. */
export const resolveClientPlatform = (): Identity['clientPlatform'] =>
  navigator.platform.startsWith('Win') ? 'pc-win' : 'pc-mac';

/** Reports how transfers fare. */
export function initTarrowTelemetry({
  isDev,
  ...about
}: Omit<Identity, 'clientPlatform'> & { isDev: boolean }): void {
  const { telemetryAddress: url, telemetryTopic: id, monitoringTopic: errorTopic } = globalThis.vdBuild;
  if (!url) return;
  const identity = { clientPlatform: resolveClientPlatform(), ...about };
  if (isDev) offerProbe(identity);
  client.start(identity, hooks => {
    const { appVersion: version } = about;
    return new OxwellWebClient({
      id,
      errorTopic,
      hostUrl: { url, whiteListUrl: new URL('/oxwellcontrol/whitelist', url).href },
      version,
      pageUrl: 'harbel-desktop/app',
      repeat: 0,
      compress: true,
      onBeaconRefused: sendByHost,
      enableRetry: true,
      plugin: { error: false, close: false, pagePerformance: false, webVitals: false },
      ...hooks,
    });
  });
}

/** For the console of a developer's page. */
function offerProbe({ osArch, ...identity }: Identity): void {
  const __tarrowReportProbe = (fields: Record<string, string> = {}) =>
    emitTarrowEvent('probe_transfer', { schemaVersion: '2', ...identity, isProbe: 'true', ...fields });
  Object.assign(globalThis, { __tarrowReportEvent: emitTarrowEvent, __tarrowReportProbe });
}

export const emitTarrowEvent = <Name extends TelemetryEventName>(
  name: Name,
  fields: TelemetryFieldsOf<Name>,
): void => client.emit(name, fields);

/** Whose transfers they are; empty for nobody's. */
export const setTarrowUid = (uid: string): void => client.setUid(uid);

/** Sends again what could not be sent before. */
export function replayTarrowQueue(): number {
  connectPageMonitor();
  return client.replay();
}

export function getTarrowRuntimeHealth() {
  connectPageMonitor();
  return client.health();
}

/** The page goes: all that waits leaves at once, and so does what is told from now on. */
export const sendTarrowNow = (): void => client.leave();
