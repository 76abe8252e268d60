import { type Fields, isPlainRecord } from '../../../../common/isRecord';
import type { EventBus } from './EventBus';
import type { KitConfig } from './KitConfig';
import type { KitProfile, Waiting } from './KitProfile';
import { isErrorLevel } from './vocabulary';

const delayMs = 50;
const delayWithoutUserMs = 500;

export interface SamplingNeeds {
  profile: Pick<KitProfile, 'unsampled' | 'timeUnit' | 'rateNotes'>;
  events: EventBus;
  config(): KitConfig;
  /** Nothing may wait any more. */
  isLeaving(): boolean;
  isSlowFirstScreen(): boolean;
  note(facts: Fields): void;
  askConfiguration(): Promise<string>;
  resume(records: Waiting[]): void;
  /** The rates are against these: they are never sent. */
  leaveOut(records: Waiting[]): void;
}

/** Which records are sent: the collector says so for each user. Until it has answered, records wait. */
export class Sampling {
  /** Added to all times: the server's clock may go otherwise. */
  serverTimeGap = 0;
  isWhiteList = false;
  private rates: Fields;
  private state: 'unasked' | 'asking' | 'known' = 'unasked';
  private askedFor?: string;
  private parked: Waiting[] = [];
  private turn = 0;
  private timer?: ReturnType<typeof setTimeout>;

  constructor(private readonly needs: SamplingNeeds) {
    const { sample, plugin } = needs.config();
    this.rates =
      typeof sample === 'number'
        ? Object.fromEntries(Object.keys(plugin).map(name => [name, sample]))
        : { ...sample };
  }

  get isKnown(): boolean {
    return this.state === 'known';
  }

  rateOf(plugin: string): number | undefined {
    const rate = this.rates[plugin];
    return typeof rate === 'number' ? rate : undefined;
  }

  /** Those that may go on now. Of a page that goes, none may wait. */
  pass(records: Waiting[]): Waiting[] {
    if (this.isKnown || this.needs.isLeaving()) {
      const admitted = new Set(records.filter(({ record }) => this.admits(record)));
      if (admitted.size < records.length)
        this.needs.leaveOut(records.filter(waiting => !admitted.has(waiting)));
      return [...admitted];
    }
    this.parked.push(...records);
    if (this.state === 'unasked') void this.ask();
    return [];
  }

  release(): void {
    const records = this.parked;
    this.parked = [];
    if (records.length) this.needs.resume(records);
  }

  /** The rates may be others for another user. */
  userChanged(): void {
    const { uid } = this.needs.config();
    if (this.state === 'unasked' || uid === this.askedFor) return;
    clearTimeout(this.timer);
    this.timer = setTimeout(() => void this.ask(), uid ? delayMs : delayWithoutUserMs);
  }

  stop(): void {
    clearTimeout(this.timer);
    this.turn++;
    this.parked = [];
  }

  async ask(): Promise<void> {
    const { config, profile, events, note } = this.needs;
    const turn = ++this.turn;
    this.state = 'asking';
    this.askedFor = config().uid;
    const started = Date.now();
    let answer: Fields = {};
    let errorMsg: string | undefined;
    try {
      answer = readAnswer(await this.needs.askConfiguration());
    } catch (error) {
      errorMsg = String(error);
    }
    if (turn !== this.turn) return; // asked for another user since
    if (answer.code === 0) this.take(answer, started);
    this.state = 'known';
    events.emit('sampleChange', undefined);
    if (Math.random() < profile.rateNotes) {
      note({
        msg: 'sampleConfig',
        sampleConfig: this.rates,
        endType: errorMsg === undefined ? 'normalEnd' : 'errorEnd',
        errorMsg,
        remoteSample: answer.sample_map ?? {},
      });
    }
    this.release();
  }

  private take(answer: Fields, started: number): void {
    const { profile } = this.needs;
    const config = this.needs.config();
    this.isWhiteList = answer.is_in_white_list === true;
    if (this.isWhiteList && config.whiteList) {
      this.rates = Object.fromEntries(
        [...Object.keys(config.plugin), ...Object.keys(this.rates)].map(name => [name, 1]),
      );
    } else if (isPlainRecord(answer.sample_map)) {
      for (const [name, percent] of Object.entries(answer.sample_map)) {
        if (typeof percent !== 'number') continue;
        this.rates[name.replace(/_(.)/g, (_, letter: string) => letter.toUpperCase())] = percent / 100;
      }
    }
    this.serverTimeGap = timeGap(answer, started, Date.now(), profile.timeUnit);
  }

  private admits(record: Waiting['record']): boolean {
    const { plugin } = record;
    const { forceReportErrorLog, forceReportSlowLog } = this.needs.config();
    if (plugin === undefined) return true;
    if (record.isWhiteListDyeLog && !this.isWhiteList) return false;
    if (this.needs.profile.unsampled.includes(plugin)) return true;
    if (forceReportErrorLog && isErrorLevel(record)) return true;
    const isSlow = record.isSlowApi || record.isSlowResource || record.isSlowFirstScreen;
    if (forceReportSlowLog && (isSlow || (record.isFirstScreenDetails && this.needs.isSlowFirstScreen())))
      return true;
    const rate = this.rateOf(plugin === 'spa' ? 'pv' : plugin);
    return rate === undefined || Math.random() < rate;
  }
}

function readAnswer(text: string): Fields {
  const answer: unknown = JSON.parse(text);
  if (!isPlainRecord(answer)) return {};
  return answer.code === undefined && isPlainRecord(answer.data) ? answer.data : answer;
}

/** How far the server's clock is ahead, when half of the way took each direction. */
export function timeGap(answer: Fields, startedMs: number, nowMs: number, unit: number): number {
  const [at, arrived] = [Number(answer.server_time), Number(answer.start_server_time)];
  const [started, now] = [Math.floor(startedMs / unit), Math.floor(nowMs / unit)];
  const delay = (now - started - (at - arrived)) / 2;
  const gap = Math.floor(at + delay - now) * unit;
  return Number.isFinite(gap) ? gap : 0;
}
