// What the test of the page's own functions needs of the monitoring kit.
export { watchFetch } from '../renderer/telemetry/monitoring-kit/hooks/fetchHook';
export { watchOpenedWindows } from '../renderer/telemetry/monitoring-kit/hooks/openHook';
export { watchRoutes } from '../renderer/telemetry/monitoring-kit/hooks/routeHook';
export { watchWebSockets } from '../renderer/telemetry/monitoring-kit/hooks/webSocketHook';
export { watchXhr } from '../renderer/telemetry/monitoring-kit/hooks/xhrHook';
export { KrellogRenderer } from '../renderer/telemetry/monitoring-kit/krellog/KrellogRenderer';
export { OxwellWebClient } from '../renderer/telemetry/monitoring-kit/oxwell/OxwellWebClient';
