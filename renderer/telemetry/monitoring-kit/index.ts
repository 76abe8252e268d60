import { Reporter, type ReporterConfig } from '../../../common/telemetry/reporter';

const longestMs = 5000;

/** Sends over the page's own connections, below everything that a person waits for. */
class PageReporter<Config extends ReporterConfig> extends Reporter {
  constructor(config: Config) {
    super(config, {
      async post(address, body) {
        const answer = await fetch(address, {
          method: 'POST',
          body,
          credentials: 'omit',
          priority: 'low',
          signal: AbortSignal.timeout(longestMs),
        });
        if (!answer.ok) throw new Error(`The collector answered ${answer.status}`);
      },
      beacon: (address, body) => navigator.sendBeacon(address, body),
      later(work, ms) {
        const timer = setTimeout(work, ms);
        return () => clearTimeout(timer);
      },
    });
  }
}

interface KrellogConfig extends ReporterConfig {
  /** The device; empty for a new one at each start. */
  aid: string;
  krellogType: 'oa';
  /** What it watches by itself. Nothing is watched yet. */
  plugin: Record<string, unknown>;
}

export class OxwellWebClient extends PageReporter<ReporterConfig> {}
export class KrellogRenderer extends PageReporter<KrellogConfig> {}
