import { RepeatLimit } from './RepeatLimit';
import { type ReportRecord, reportBody } from './reportBody';

export interface ReporterConfig {
  /** The collector's name for what is reported here. */
  id: string;
  /** Given by collectors that know products in place of topics. */
  appKey?: string;
  hostUrl: { url: string };
  /** Whose client it is; empty for nobody's. */
  uid?: string;
  env?: string;
  extField?: Record<string, string>;
  /** The last look at what leaves. */
  onBeforeSend?(records: ReportRecord[]): ReportRecord[];
  /** No try has worked. */
  onSendFail?(records: ReportRecord[], failure: unknown): void;
}

export interface ReporterNeeds {
  /** Fails when the collector doesn't take the body. */
  post(address: string, body: string): Promise<void>;
  /** Runs the work after so many milliseconds, unless the answer is called before. */
  later(work: () => void, ms: number): () => void;
}

const quietMs = 1000;
const mostAtOnce = 400;
const tries = 4;
/** So often one error is told in a minute. */
const mostRepeats = 60;
const toldApart = 200;

/** Gathers records and sends many in one request. Whoever reports never waits, and never hears of a failure. */
export class Reporter {
  private waiting: ReportRecord[] = [];
  private stopWaiting?: () => void;
  private readonly errors = new RepeatLimit();

  constructor(
    private config: ReporterConfig,
    private readonly needs: ReporterNeeds,
  ) {}

  setConfig(changes: Partial<ReporterConfig>): void {
    // What was told before belongs to who was there then.
    if ('uid' in changes && changes.uid !== this.config.uid) this.flush();
    this.config = { ...this.config, ...changes };
  }

  reportEvent(event: { name: string } & Record<string, unknown>): void {
    this.add({ timestamp: Date.now(), ...event, type: 'custom_event', level: 'info', plugin: 'custom' });
  }

  error(text: string): void {
    if (!this.errors.admits(text.slice(0, toldApart), mostRepeats)) return;
    this.add({ timestamp: Date.now(), msg: text, type: 'normal', level: 'error', plugin: 'custom' });
  }

  private add(record: ReportRecord): void {
    this.waiting.push(record);
    if (this.waiting.length >= mostAtOnce) this.flush();
    else {
      this.stopWaiting?.();
      this.stopWaiting = this.needs.later(() => this.flush(), quietMs);
    }
  }

  private flush(): void {
    this.stopWaiting?.();
    this.stopWaiting = undefined;
    while (this.waiting.length) void this.send(this.waiting.splice(0, mostAtOnce));
  }

  private async send(gathered: ReportRecord[]): Promise<void> {
    const { id, appKey, hostUrl, onBeforeSend, onSendFail } = this.config;
    const { uid, env, extField } = this.config;
    const records = onBeforeSend?.(gathered) ?? gathered;
    const address = appKey === undefined ? hostUrl.url : `${hostUrl.url}?productId=${id}`;
    const body = reportBody(records, {
      target: appKey === undefined ? { topic: id } : { productId: id, appKey },
      bean: { uid, env },
      ext: extField,
      v: appKey === undefined ? '2.6.18' : '1.1.2',
    });
    for (let left = tries; left > 0; left--) {
      try {
        await this.needs.post(address, body);
        return;
      } catch (failure) {
        if (left === 1) onSendFail?.(records, failure);
      }
    }
  }
}
