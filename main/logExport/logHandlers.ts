import { channels } from '../../bridge/channels';
import type { LogDays } from '../../common/bridgeRecords';
import type { Stop } from '../../shell/signal';
import type { BridgeRegistry } from '../bridge/registry';
import { stopAll } from '../bridge/stopAll';
import { logSink } from '../log/logger';
import type { LogExporter } from './LogExporter';

export function registerLogHandlers(registry: BridgeRegistry, exporter: LogExporter): Stop {
  return stopAll([
    registry.listen(channels.log.forwardRendererLog, (_page, entry) => {
      const { level, mod, line } = Object(entry);
      logSink.appendLogLine('renderer', String(level), String(mod), String(line));
    }),
    registry.handle(channels.log.collect, (_page, days) => exporter.collectLogs(checked(days))),
    registry.handle(channels.log.export, (_page, days) => exporter.exportLogs(checked(days))),
  ]);
}

function checked(days: unknown): LogDays {
  if (days === 'all' || (Number.isSafeInteger(days) && (days as number) > 0)) return days as LogDays;
  throw new Error(`Invalid number of days: ${days}`);
}
