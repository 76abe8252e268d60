import type { Extension } from '../extension';
import { within } from '../limit';

interface LogEvent {
  name: string;
  ts: number;
  id2?: { local?: string };
  args: { params?: { url?: string; proxy_info?: string } };
}

const limitMs = 15_000;

/**
 * Where a script chooses the proxy, only the browser's own log tells what it has chosen. It is kept while one request
 * is made, and holds headers of all others: nothing else of it may leave this class.
 */
export class ProxyFromLog {
  private last: Promise<unknown> = Promise.resolve();

  constructor(private readonly needs: { extension: Extension; ask(url: string): Promise<unknown> }) {}

  /** Such as "PROXY 10.0.0.1:8080;DIRECT". */
  find(address: string): Promise<string> {
    // The browser keeps one log at a time.
    const found = this.last.then(() =>
      within(this.read(new URL(address).href), limitMs, "The browser's log"),
    );
    this.last = found.catch(() => {});
    return found;
  }

  private async read(url: string): Promise<string> {
    const { extension, ask } = this.needs;
    await extension.worker;
    const browser = extension.browser!;
    const events: LogEvent[] = [];
    let end = () => {};
    const complete = new Promise<void>(resolve => {
      end = resolve;
    });
    const stops = [
      browser.on<{ value: LogEvent[] }>('Tracing.dataCollected', ({ value }) => events.push(...value)),
      browser.on('Tracing.tracingComplete', () => end()),
    ];
    try {
      await browser.send('Tracing.start', {
        transferMode: 'ReportEvents',
        traceConfig: { includedCategories: ['netlog'], excludedCategories: ['*'] },
      });
      await ask(url).catch(() => {}); // the log tells it before anybody answers
      await browser.send('Tracing.end');
      await complete;
    } finally {
      for (const stop of stops) stop();
    }
    const rule = chosenFor(url, events);
    if (rule === undefined) throw new Error("The browser hasn't said which proxy it takes");
    return rule;
  }
}

function chosenFor(url: string, events: LogEvent[]): string | undefined {
  // Identifiers are used again.
  const addresses = new Map<string | undefined, string | undefined>();
  for (const { name, id2, args } of events.sort((one, other) => one.ts - other.ts)) {
    const { params } = args;
    if (name === 'HTTP_STREAM_JOB_CONTROLLER') addresses.set(id2?.local, params?.url);
    if (name !== 'PROXY_RESOLUTION_SERVICE_RESOLVED_PROXY_LIST') continue;
    if (params?.proxy_info && addresses.get(id2?.local) === url) return params.proxy_info;
  }
  return undefined;
}
