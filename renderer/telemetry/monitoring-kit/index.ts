import { Reporter, type ReporterConfig } from '../../../common/telemetry/reporter';

const longestMs = 5000;

/** Sends over the page's own connections, below everything that a person waits for. */
class PageReporter extends Reporter {
  constructor(config: ReporterConfig) {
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

export class OxwellWebClient extends PageReporter {}
export class KrellogRenderer extends PageReporter {}
