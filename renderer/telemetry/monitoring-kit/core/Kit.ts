import { type Fields, isPlainRecord } from '../../../../common/isRecord';
import { RepeatLimit } from '../../../../common/telemetry/RepeatLimit';
import type { ReportRecord } from '../../../../common/telemetry/reportBody';
import { deepMerge, given } from '../records';
import { isIgnoredUrl, withoutQuery } from './addresses';
import { CustomReports } from './CustomReports';
import { EventBus } from './EventBus';
import { generateSpanId } from './identifiers';
import { type KitConfig, type KitHooks, type KitOptions, usualLength } from './KitConfig';
import { KitLogger } from './KitLogger';
import type { KitPlugin } from './KitPlugin';
import type { KitProfile, Waiting } from './KitProfile';
import { readNetworkType } from './networkType';
import type { Sampling } from './Sampling';
import { Sending } from './Sending';
import { safeStringify, stringifyError } from './texts';
import { isErrorLevel, type KitPluginName } from './vocabulary';

/** What all instances for one kind of collector share. */
interface KitFamily {
  /** Those that run, the oldest first. */
  readonly instances: Kit[];
  /** Started by each instance that is made from then on, if its configuration names them. */
  readonly installedPlugins: ReadonlySet<KitPlugin>;
}

/** What is reported about the page, by plugins that watch it and by hand. The page never waits, and never hears of a failure. */
export abstract class Kit extends CustomReports {
  config: KitConfig;
  /** What holds for all records. */
  bean: Fields = {};
  /** Where the page is. Each record takes a copy along. */
  private snapshot: Fields = {};
  private snapshotText = '{}';
  /** Whose records are made now. Each record keeps its owner when another user comes. */
  private owner: Fields = {};
  /** What `setTempConfig` has changed as long as its work runs, and how many such works there are. */
  private temporary: Fields = {};
  private temporaryUses = 0;
  private parked: ReportRecord[] = [];
  readonly events = new EventBus();
  readonly logger: KitLogger;
  /** When the page was opened, or its last route. */
  timeOrigin = performance.timeOrigin;
  firstScreenAt = Number.POSITIVE_INFINITY;
  isSlowFirstScreen = false;
  /** The page has seen the end of a session. */
  hasHadSession = false;
  private isDestroyed = false;
  private readonly running: KitPlugin[] = [];
  private readonly stops: (() => void)[] = [];
  private readonly addresses = new RepeatLimit();
  private readonly sending: Sending;

  constructor(
    readonly profile: KitProfile,
    { hostUrl = {}, ...options }: KitOptions,
    private readonly family: KitFamily,
  ) {
    super();
    const address = typeof hostUrl === 'string' ? { url: hostUrl } : hostUrl;
    this.config = deepMerge(profile.defaults, { ...given(options), hostUrl: address });
    const config = () => this.config;
    const { events } = this;
    this.logger = new KitLogger({ profile, events, config, sampling: () => this.sampling });
    this.sending = new Sending({
      profile,
      events,
      config,
      logger: this.logger,
      bean: () => this.bean,
      gates: resume => profile.gates.map(gate => gate(this, resume)),
      repeatOf: plugin => this.repeatOf(plugin),
      isSlowFirstScreen: () => this.isSlowFirstScreen,
      // Notes of the kit itself name no plugin, so no rate holds them back.
      note: facts => this.send(this.collect([{ type: 'normal', level: 'info', ...facts }])),
      guard: work => this.guard(work),
      giveUp: () => void this.destroy(),
    });
    this.updateBean();
    this.extendBean({ referer: document.referrer });
    this.updateSnapshootInfo({ from: this.getCurrentPageUrl(), processType: profile.processType });
    family.instances.push(this);
    for (const plugin of family.installedPlugins) this.start(plugin);
    this.guard(() => this.config.onNewOxwell?.(this));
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

  /**
   * What the work reports by hand has other common fields than the rest, and leaves at once. All else waits until the
   * work is done.
   */
  async setTempConfig(changes: Fields, work: () => unknown): Promise<void> {
    this.temporary = { ...this.temporary, ...given(changes) };
    this.temporaryUses++;
    try {
      await work();
    } catch (error) {
      this.logger.warn('A hook failed:', error);
    }
    if (--this.temporaryUses) return;
    this.temporary = {};
    this.send(this.parked.splice(0));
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

  /** Where the page is, and in which visit, view and action. */
  get snapshootInfo(): Readonly<Fields> {
    return this.snapshot;
  }

  /** Entries without a value go. */
  updateSnapshootInfo(changes: Fields): void {
    this.snapshot = deepMerge(this.snapshot, changes);
    this.snapshotText = safeStringify(this.snapshot);
  }

  snapshotOf(name: string): Fields | undefined {
    const part = this.snapshot[name];
    return isPlainRecord(part) ? part : undefined;
  }

  getCurrentPageUrl(): string {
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

  clearPluginCache(): void {
    for (const plugin of this.running) this.guard(() => plugin.clear?.(plugin));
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

  /** The records go on, and leave together with others. */
  send(records: readonly ReportRecord[]): void {
    if (this.isDestroyed || !records.length) return;
    if (this.temporaryUses) this.parked.push(...records);
    else this.sending.add(this.owned(records));
  }

  /** In a request of its own, past everything that could hold it up. */
  async immediatelySend(
    records: readonly ReportRecord[],
    success?: (answer: unknown) => void,
    fail?: (failure: unknown) => void,
  ): Promise<void> {
    if (this.isDestroyed || !records.length) return;
    const isUrgent = this.sendNow || this.temporaryUses > 0;
    const outcome = await this.sending.deliver(this.owned(records), isUrgent);
    if (outcome) this.guard(() => (outcome.isErr ? fail : success)?.(outcome.result));
  }

  sendLogsImmediately(facts: readonly Fields[]): void {
    if (this.isDestroyed) return;
    this.guard(() => this.config.onBeforeCollect?.(this));
    const records = this.collect(facts);
    // Plugins that start in the same turn still add to what holds for all records.
    queueMicrotask(() => void this.immediatelySend(records));
  }

  /** A failure of the kit. */
  sendSDKError(facts: Fields): void {
    const { errorTopic, id } = this.config;
    const about = {
      errorToken: id,
      oxwellSDKVersion: this.profile.v,
      errorConfig: safeStringify(this.config),
    };
    void this.setTempConfig(errorTopic ? { id: errorTopic } : {}, () =>
      this.sendCustomLogs([{ ...facts, ...about }], 'sdk_error', 'sdk_error'),
    );
  }

  async destroy(): Promise<void> {
    if (this.isDestroyed) return;
    this.isDestroyed = true;
    await this.guard(() => this.config.onBeforeDestroy?.());
    const { instances } = this.family;
    instances.splice(instances.indexOf(this), 1);
    for (const stop of this.stops.reverse()) this.guard(stop);
    this.sending.stop();
    this.addresses.clear();
    this.events.clear();
    this.guard(() => this.config.onDestroyed?.());
  }

  protected publishCustom(facts: Fields[]): void {
    if (this.isDestroyed || this.config.plugin.custom === false) return;
    this.guard(() => this.config.onBeforeCollect?.(this));
    const records = this.collect(
      facts.map(fact => ({ ...this.profile.customRecord(fact), plugin: 'custom' })),
    );
    if (this.temporaryUses) void this.immediatelySend(records);
    else this.send(records);
  }

  /** One that can't start is left out. */
  private start(plugin: KitPlugin): void {
    const option = this.optionOf(plugin.name);
    if (!option) return;
    const running = new AbortController();
    const listening = { capture: true, passive: true, signal: running.signal };
    this.stops.push(() => running.abort());
    this.guard(() => this.config.onBeforeCollect?.(this));
    try {
      const stop = plugin.start({
        kit: this,
        option: isPlainRecord(option) ? option : {},
        publish: facts => this.guard(() => this.publish(plugin, facts)),
        listen: (target, type, heard) =>
          target.addEventListener(type, event => void this.guard(() => heard(event as never)), listening),
      });
      if (stop) this.stops.push(stop);
      this.running.push(plugin);
    } catch (error) {
      running.abort();
      this.logger.error(`Failed to patch plugin ${plugin.name}:`, error);
      if (this.profile.tellsFailedStarts) this.sendSDKError({ msg: error });
    }
  }

  /** How often one message or address of the plugin may come in a minute. */
  private repeatOf(plugin: string | undefined): number {
    const option = this.optionOf(plugin as KitPluginName);
    return isPlainRecord(option) && typeof option.repeat === 'number' ? option.repeat : this.config.repeat;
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
    return { ...Object.fromEntries(copied), msg: text.slice(0, this.config.maxLength || usualLength) };
  }

  private hooked(
    name: 'onCollected' | 'onBeforeProcess' | 'onProcessed',
    records: ReportRecord[],
  ): ReportRecord[] {
    const hook: KitHooks[typeof name] = this.config[name];
    return (hook && this.guard(() => hook(records))) ?? records;
  }

  private owned(records: readonly ReportRecord[]): Waiting[] {
    const owner = this.temporaryUses ? { ...this.owner, ...this.temporary } : this.owner;
    return records.map(record => ({ record, owner }));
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
