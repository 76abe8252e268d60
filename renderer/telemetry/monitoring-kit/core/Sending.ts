import type { Fields } from '../../../../common/isRecord';
import { RepeatLimit } from '../../../../common/telemetry/RepeatLimit';
import { type ReportRecord, reportBody } from '../../../../common/telemetry/reportBody';
import type { KitLogger } from './KitLogger';
import type { Gate, KitProfile, Waiting } from './KitProfile';
import { Sampling, type SamplingNeeds } from './Sampling';
import { gzip, type KitRequest, request } from './Transport';
import { isErrorLevel } from './vocabulary';

const mostFailures = 60;
/** The system takes 64 KiB over from a page that goes. */
const mostInBeacon = 40;

export interface SendingNeeds
  extends Pick<SamplingNeeds, 'events' | 'config' | 'isSlowFirstScreen' | 'note'> {
  profile: KitProfile;
  logger: KitLogger;
  /** What holds for all records. */
  bean(): Fields;
  /** What they pass before they are gathered. */
  gates(resume: (records: Waiting[]) => void): readonly Gate[];
  /** How often one message of the plugin may come in a minute. */
  repeatOf(plugin: string | undefined): number;
  /** Whatever the work does wrong stays there. */
  guard(work: () => unknown): unknown;
  /** The collector has been away for too long. */
  giveUp(): void;
}

export interface Outcome {
  isErr: boolean;
  result: unknown;
}

/** Gathers records, leaves out what is too much, and sends many in one request. */
export class Sending {
  readonly sampling: Sampling;
  /** The page goes: nothing may wait any more. */
  isLeaving = false;
  private readonly gates: readonly Gate[];
  private readonly errors = new RepeatLimit();
  private waiting: Waiting[] = [];
  private quiet?: ReturnType<typeof setTimeout>;
  private quietAt = 0;
  /** Batches that are sent one after the other, so that the page can work in between. */
  private released: Waiting[][] = [];
  private nextBatch?: ReturnType<typeof setTimeout>;
  private failures = 0;
  private isStopped = false;
  /** Requests that wait for it go out. */
  ready: () => void = () => {};
  private readonly readiness = new Promise<void>(resolve => {
    this.ready = resolve;
  });

  constructor(private readonly needs: SendingNeeds) {
    const resume = (records: Waiting[]) => this.gather(records);
    this.sampling = new Sampling({
      ...needs,
      resume,
      leaveOut: waiting => needs.guard(() => needs.config().onLeftOut?.(waiting.map(({ record }) => record))),
      isLeaving: () => this.isLeaving,
      askConfiguration: () => this.askConfiguration(),
    });
    this.gates = needs.gates(resume);
    if (needs.config().reportImmediately) this.ready();
  }

  add(records: Waiting[]): void {
    this.gather(this.gates.reduce((passed, gate) => gate.pass(passed), records));
  }

  flush(): void {
    const batches = this.released;
    this.released = [];
    for (const batch of batches) this.pass(batch);
    this.sampling.release();
    if (this.waiting.length) this.release();
  }

  stop(): void {
    this.isStopped = true;
    for (const gate of this.gates) gate.stop();
    clearTimeout(this.quiet);
    clearTimeout(this.nextBatch);
    this.waiting = [];
    this.released = [];
    this.sampling.stop();
    this.errors.clear();
  }

  /** Which users are watched more closely, and how much is reported. */
  private askConfiguration(): Promise<string> {
    const { hostUrl, uid, id } = this.needs.config();
    if (!hostUrl.whiteListUrl || !id) return Promise.reject(new Error('There is nobody to ask'));
    const address = `${hostUrl.whiteListUrl}?${new URLSearchParams({ uid, topic: id })}`;
    return this.request({ address, method: 'GET', headers: this.topicHeader(id) });
  }

  /** One request. What is urgent leaves as if the page went. Answers nothing when nothing could be sent. */
  async deliver(batch: readonly Waiting[], isUrgent = this.isLeaving): Promise<Outcome | undefined> {
    try {
      const records = this.cleaned(batch.map(({ record }) => record));
      return records.length ? await this.send(records, batch[0]!.owner, isUrgent) : undefined;
    } catch (error) {
      this.needs.logger.error('Reports are lost:', error);
      return undefined;
    }
  }

  /** Records leave when no new one has come for a while. */
  private gather(records: readonly Waiting[]): void {
    if (this.isStopped || !records.length) return;
    this.waiting.push(...records);
    if (this.isLeaving || this.waiting.length >= this.needs.config().maxBatchReportLength) this.release();
    else this.waitForQuiet();
  }

  private waitForQuiet(): void {
    const { delay } = this.needs.config();
    this.quietAt = performance.now() + delay;
    this.quiet ??= setTimeout(() => this.lookWhetherQuiet(), delay);
  }

  /** One timer for thousands of records. */
  private lookWhetherQuiet(): void {
    const left = this.quietAt - performance.now();
    this.quiet = left > 0 ? setTimeout(() => this.lookWhetherQuiet(), left) : undefined;
    if (!this.quiet) this.release();
  }

  private release(): void {
    clearTimeout(this.quiet);
    this.quiet = undefined;
    const current = withoutOutdated(this.waiting);
    const most = this.isLeaving ? current.length : this.needs.config().maxBatchReportLength;
    this.waiting = current.slice(most);
    if (this.waiting.length) this.waitForQuiet();
    if (this.isLeaving) this.pass(current);
    else {
      this.released.push(current.slice(0, most));
      this.nextBatch ??= setTimeout(() => this.passNext());
    }
  }

  private passNext(): void {
    const batch = this.released.shift();
    this.nextBatch = this.released.length ? setTimeout(() => this.passNext()) : undefined;
    if (batch) this.pass(batch);
  }

  private pass(batch: Waiting[]): void {
    const passed = this.sampling.pass(batch).filter(({ record }) => this.isNewError(record));
    for (const owner of new Set(passed.map(({ owner }) => owner))) {
      const own = passed.filter(each => each.owner === owner);
      const most = this.isLeaving ? mostInBeacon : own.length;
      while (own.length) void this.deliver(own.splice(0, most));
    }
  }

  private isNewError(record: ReportRecord): boolean {
    if (!isErrorLevel(record) || !record.msg) return true;
    const text = String(record.msg)
      .replace(/[\r\n]+/g, '')
      .slice(0, 200);
    return this.errors.admits(`${record.level}_${text}`, this.needs.repeatOf(record.plugin));
  }

  /** Nothing, when what is private could not be taken out. */
  private cleaned(records: ReportRecord[]): ReportRecord[] {
    const { onBeforeSend } = this.needs.config();
    try {
      return onBeforeSend ? onBeforeSend(records) : records;
    } catch (error) {
      this.needs.logger.error('onBeforeSend failed:', error);
      return [];
    }
  }

  private async send(
    records: ReportRecord[],
    { id: topic, ...bean }: Fields,
    isUrgent: boolean,
  ): Promise<Outcome | undefined> {
    const { profile, logger, guard } = this.needs;
    const config = { ...this.needs.config(), id: String(topic ?? '') };
    if (!config.id || !config.hostUrl.url) {
      const missing = config.id
        ? 'request url is empty'
        : 'Invalid parameters or missing project ID, request forbidden';
      logger.error(missing);
      return undefined;
    }
    const additions = profile.additions(config);
    const told = records.map(record => ({
      ...additions,
      ...record,
      timestamp: record.timestamp + this.sampling.serverTimeGap,
    }));
    const body = reportBody(told, {
      target: profile.target(config),
      bean: { ...this.needs.bean(), ...bean },
      ext: config.extField,
      v: profile.v,
    });
    const outcome: Outcome = { isErr: false, result: undefined };
    try {
      const address = profile.reportAddress(config);
      outcome.result = isUrgent ? this.leave(address, body) : await this.post(address, body, config.id);
      this.failures = 0;
    } catch (failure) {
      Object.assign(outcome, { isErr: true, result: failure });
      guard(() => config.onSendFail?.(records, failure));
      if (++this.failures === mostFailures) this.needs.giveUp();
    }
    guard(() => config.onSended?.(records, outcome));
    return outcome;
  }

  /** An ordinary request of a page that goes would be cut off, and nobody would hear of it. */
  private leave(address: string, body: string): true {
    const { onBeaconRefused } = this.needs.config();
    if (navigator.sendBeacon(address, body)) return true;
    if (!onBeaconRefused) throw new Error('The beacon was refused');
    onBeaconRefused(address, body);
    return true;
  }

  private async post(address: string, body: string, id: string): Promise<unknown> {
    await this.readiness;
    const headers: Record<string, string> = {
      'content-type': 'text/plain;charset=UTF-8',
      ...this.topicHeader(id),
    };
    const packed = this.needs.config().compress ? await gzip(body).catch(() => undefined) : undefined;
    if (packed) headers['content-encoding'] = 'gzip';
    return this.request({ address, method: 'POST', payload: packed ?? body, headers });
  }

  private topicHeader(id: string): Record<string, string> {
    return this.needs.config().addXTopicKey ? { 'x-topic-key': id } : {};
  }

  private async request(asked: KitRequest): Promise<string> {
    const { enableRetry, maxRetryCount } = this.needs.config();
    for (let attempt = 0; ; attempt++) {
      try {
        return await request(asked);
      } catch (failure) {
        if (!enableRetry || attempt >= maxRetryCount) throw failure;
        this.needs.logger.warn(`Request failed, retrying (${attempt}/${maxRetryCount})...`);
      }
    }
  }
}

/** Of a file that was loaded more than once, the last time counts. */
function withoutOutdated(records: readonly Waiting[]): Waiting[] {
  const newer = new Set<unknown>();
  return records
    .toReversed()
    .filter(({ record: { requestType, status, url } }) => {
      const isOutdated = requestType === 'static' && status === 200 && newer.has(url);
      if (url !== undefined) newer.add(url);
      return !isOutdated;
    })
    .toReversed();
}
