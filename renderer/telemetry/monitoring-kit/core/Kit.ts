import type { ReportRecord } from '../../../../common/telemetry/reportBody';
import { deepMerge, type Fields, given, isRecord } from '../records';
import { isIgnoredUrl, withoutQuery } from './addresses';
import { CustomReports } from './CustomReports';
import { EventBus } from './EventBus';
import { generateSpanId } from './identifiers';
import type { KitConfig, KitHooks, KitOptions } from './KitConfig';
import { KitLogger } from './KitLogger';
import type { KitPlugin } from './KitPlugin';
import type { KitProfile, Waiting } from './KitProfile';
import { readNetworkType } from './networkType';
import { RepeatLimit } from './RepeatLimit';
import type { Sampling } from './Sampling';
import { Sending } from './Sending';
import { safeStringify, stringifyError } from './texts';
import { isErrorLevel, type KitPluginName } from './vocabulary';

/** What is reported about the page, by plugins that watch it and by hand. The page never waits, and never hears of a failure. */
export class Kit extends CustomReports {
  config: KitConfig;
  /** What holds for all records. */
  bean: Fields = {};
  /** Where the page is. Each record takes a copy along. */
  private snapshot: Fields = {};
  private snapshotText = '{}';
  /** Each record keeps the one of its time: the next may be another user's. */
  private owner: Fields = {};
  readonly events = new EventBus();
  readonly logger: KitLogger;
  /** When the page was opened, or its last route. */
  timeOrigin = performance.timeOrigin;
  firstScreenAt = Number.POSITIVE_INFINITY;
  isSlowFirstScreen = false;
  /** One visit at least has been followed by another. */
  hasHadSession = false;
  private isDestroyed = false;
  private readonly stops: (() => void)[] = [];
  private readonly addresses = new RepeatLimit();
  private readonly sending: Sending;

  constructor(
    readonly profile: KitProfile,
    { hostUrl = {}, ...options }: KitOptions,
    plugins: readonly KitPlugin[],
  ) {
    super();
    const address = typeof hostUrl === 'string' ? { url: hostUrl } : hostUrl;
    this.config = deepMerge(profile.defaults, { ...given(options), hostUrl: address });
    this.sending = new Sending(this);
    this.logger = new KitLogger(this);
    this.updateBean();
    this.extendBean({ referer: document.referrer });
    this.updateSnapshot({ from: this.currentPageUrl(), processType: profile.processType });
    for (const plugin of plugins) this.start(plugin);
  }

  get isFirstScreenReady(): boolean {
    return Number.isFinite(this.firstScreenAt);
  }

  get sampling(): Sampling {
    return this.sending.sampling;
  }

  ready(): void {
    this.sending.ready();
  }

  setConfig(changes: Partial<KitConfig>): KitConfig {
    if (this.isDestroyed) return this.config;
    const { uid } = this.config;
    this.config = deepMerge(this.config, given(changes));
    this.updateBean();
    if (this.config.uid !== uid) this.sampling.userChanged();
    this.events.emit('configChange', undefined);
    this.guard(() => this.config.onConfigChange?.(this.config));
    return this.config;
  }

  /** Sent with every body from now on. */
  extend(fields: Fields): void {
    this.config = { ...this.config, extField: { ...this.config.extField, ...fields } };
  }

  setDevice(aid: string): void {
    this.config = { ...this.config, aid };
    this.extendBean({ aid });
  }

  extendBean(fields: Fields): void {
    this.bean = { ...this.bean, ...given(fields) };
  }

  /** Entries without a value go. */
  updateSnapshot(changes: Fields): void {
    this.snapshot = { ...this.snapshot, ...changes };
    this.snapshotText = safeStringify(this.snapshot);
  }

  get whereabouts(): Readonly<Fields> {
    return this.snapshot;
  }

  snapshotOf(name: string): Fields | undefined {
    const part = this.snapshot[name];
    return isRecord(part) ? part : undefined;
  }

  currentPageUrl(): string {
    const { pageUrl, urlHandler } = this.config;
    const address = pageUrl ?? location.href;
    return (this.guard(() => urlHandler?.(address)) ?? address).slice(0, 2048);
  }

  /** All that waits leaves at once, and so does whatever comes later. */
  set sendNow(isLeaving: boolean) {
    this.sending.isLeaving = isLeaving;
    if (isLeaving) this.sending.flush();
  }

  get sendNow(): boolean {
    return this.sending.isLeaving;
  }

  /** What waits leaves as if the page went. */
  clearThrottleCache(): void {
    const { sendNow } = this;
    this.sendNow = true;
    this.sendNow = sendNow;
  }

  /** Whatever the work does wrong stays here. */
  guard<Value>(work: () => Value): Value | undefined {
    try {
      return work();
    } catch (error) {
      this.logger.warn('A hook failed:', error);
      return undefined;
    }
  }

  /** Requests of others are nobody's business, the kit's own least of all. */
  ignores(address: unknown): boolean {
    const { hostUrl, ignoredAddresses } = this.config;
    return isIgnoredUrl(address, [hostUrl.url ?? '', hostUrl.whiteListUrl ?? '', ...ignoredAddresses]);
  }

  /** It has come so often in this minute that nobody has to look at it. */
  isRepeated(address: string, plugin: KitPluginName): boolean {
    return this.addresses.isOver(withoutQuery(address), this.repeatOf(plugin));
  }

  optionOf(name: KitPluginName): unknown {
    return this.config.plugin[name];
  }

  /** How often one message or address of the plugin may come in a minute. */
  repeatOf(plugin: string | undefined): number {
    const option = this.optionOf(plugin as KitPluginName);
    return isRecord(option) && typeof option.repeat === 'number' ? option.repeat : this.config.repeat;
  }

  /** The records go on. With a callback, one hears when the request with the last of them has ended. */
  send(records: readonly ReportRecord[], ended?: () => void): void {
    if (this.isDestroyed || !records.length) return;
    const owned = this.owned(records);
    owned.at(-1)!.ended = ended;
    this.sending.add(owned);
  }

  /** In a request of its own, past everything that could hold it up. */
  sendLogsImmediately(facts: readonly Fields[]): void {
    if (this.isDestroyed) return;
    const records = this.owned(this.collect(facts));
    // Plugins that start in the same turn still add to what holds for all records.
    if (records.length) queueMicrotask(() => void this.sending.deliver(records));
  }

  /** Of the kit itself. Without a plugin, it always passes. */
  note(facts: Fields): void {
    this.send(this.collect([{ type: 'normal', level: 'info', ...facts }]));
  }

  /** A failure of the kit. */
  sendSDKError(facts: Fields): void {
    const { errorTopic, id } = this.config;
    const about = {
      errorToken: id,
      oxwellSDKVersion: this.profile.v,
      errorConfig: safeStringify(this.config),
    };
    this.withBean(errorTopic ? { id: errorTopic } : {}, () => {
      const kind = { level: 'sdk_error', type: 'sdk_error', plugin: 'custom' };
      if (this.config.plugin.custom !== false) this.sendLogsImmediately([{ ...facts, ...about, ...kind }]);
    });
  }

  /** What the work reports has other common fields than the rest. */
  withBean(changes: Fields, work: () => void): void {
    const { owner } = this;
    this.owner = { ...owner, ...changes };
    this.guard(work);
    this.owner = owner;
  }

  async destroy(): Promise<void> {
    if (this.isDestroyed) return;
    this.isDestroyed = true;
    await this.guard(() => this.config.onBeforeDestroy?.());
    for (const stop of this.stops.reverse()) this.guard(stop);
    this.sending.stop();
    this.addresses.clear();
    this.events.clear();
    this.guard(() => this.config.onDestroyed?.());
  }

  protected publishCustom(facts: Fields): void {
    if (this.isDestroyed || this.config.plugin.custom === false) return;
    this.send(this.collect([{ ...this.profile.customRecord(facts), plugin: 'custom' }]));
  }

  /** One that can't start is left out. */
  private start(plugin: KitPlugin): void {
    const option = this.optionOf(plugin.name);
    if (!option) return;
    const running = new AbortController();
    const listening = { capture: true, passive: true, signal: running.signal };
    this.stops.push(() => running.abort());
    try {
      const stop = plugin.start({
        kit: this,
        option: isRecord(option) ? option : {},
        publish: facts => this.guard(() => this.publish(plugin, facts)),
        listen: (target, type, heard) =>
          target.addEventListener(type, event => void this.guard(() => heard(event as never)), listening),
      });
      if (stop) this.stops.push(stop);
    } catch (error) {
      running.abort();
      this.logger.error(`Failed to patch plugin ${plugin.name}:`, error);
      if (this.profile.tellsFailedStarts) this.sendSDKError({ msg: error });
    }
  }

  private publish(plugin: KitPlugin, facts: Fields): void {
    if (this.isDestroyed || !this.optionOf(plugin.name)) return;
    const records = this.collect([{ type: 'normal', level: 'info', ...facts, plugin: plugin.name }]);
    const errors = records.filter(isErrorLevel);
    if (errors.length) this.events.emit('errorOccurred', errors);
    this.send(plugin.isLimited ? this.limited(records) : records);
  }

  private limited(records: ReportRecord[]): ReportRecord[] {
    const { sample } = this.config;
    const isLimited = typeof sample === 'number' ? sample : sample.speed;
    const passed = this.hooked('onBeforeProcess', records).filter(
      ({ url, plugin }) => !isLimited || this.addresses.admits(String(url ?? ''), this.repeatOf(plugin)),
    );
    this.extendBean({ netType: readNetworkType() });
    return this.hooked('onProcessed', passed);
  }

  private collect(facts: readonly Fields[]): ReportRecord[] {
    const timestamp = Date.now();
    const stamped = facts.map(
      (fact): ReportRecord => ({
        oxwellv2_goto: generateSpanId(),
        timestamp,
        ...given(fact),
        snapshootInfo: this.snapshotFor(fact, timestamp),
      }),
    );
    return this.hooked('onCollected', stamped).map(record => this.plain(record));
  }

  /** An action that began after a request did not cause it. */
  private snapshotFor({ plugin, duration }: Fields, now: number): string {
    const action = plugin === 'api' || plugin === 'assetSpeed' ? this.snapshotOf('action') : undefined;
    if (!action || Number(action.timestamp) <= now - (Number(duration) || 0)) return this.snapshotText;
    return safeStringify({ ...this.snapshot, action: undefined });
  }

  /** Holds nothing of the page any more, only its text. */
  private plain({ originEvent, msg = '', ...record }: ReportRecord): ReportRecord {
    const text = Array.isArray(msg) ? msg.map(stringifyError).join(' ') : stringifyError(msg);
    const copied = Object.entries(record).map(([name, value]) => [name, copyOf(value)]);
    return { ...Object.fromEntries(copied), msg: text.slice(0, this.config.maxLength) };
  }

  private hooked(
    name: 'onCollected' | 'onBeforeProcess' | 'onProcessed',
    records: ReportRecord[],
  ): ReportRecord[] {
    const hook: KitHooks[typeof name] = this.config[name];
    return (hook && this.guard(() => hook(records))) ?? records;
  }

  private owned(records: readonly ReportRecord[]): Waiting[] {
    return records.map(record => ({ record, owner: this.owner }));
  }

  private updateBean(): void {
    const { id, uid, version, aid, env } = this.config;
    this.extendBean({ version, aid, env });
    if (uid !== this.owner.uid || id !== this.owner.id) this.owner = { id, uid };
  }
}

function copyOf(value: unknown): unknown {
  if (typeof value !== 'object' || value === null) return value;
  const text = safeStringify(value);
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}
