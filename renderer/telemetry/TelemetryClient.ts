import { cut, withoutPrivateParts } from '../../common/telemetry/cleanText';
import type { TelemetryEventName, TelemetryFieldsOf } from '../../common/telemetry/events';
import type { ReportRecord } from '../../common/telemetry/reportBody';
import { textOfError } from '../../common/textOfError';
import { createLogger } from '../foundation/log';
import { hashAccountScope, normalizeTarrowUid } from './accountScope';
import type { KitConfig } from './monitoring-kit';
import { ReplayQueue, type TelemetryEvent } from './ReplayQueue';

const log = createLogger('tarrow');

type Hooks = Pick<KitConfig, 'uid' | 'onLeftOut' | 'onSendFail' | 'onSended' | 'onDestroyed'>;
interface Sender {
  reportEvent(event: { name: string } & Record<string, string | undefined>): void;
  setConfig(changes: { uid: string }): void;
  sendNow: boolean;
}
export type Identity = Pick<
  TelemetryFieldsOf<'app_boot'>,
  'clientPlatform' | 'osArch' | 'appVersion' | 'appEnv' | 'channel'
>;

interface Needs {
  storage: Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>;
  isOnline(): boolean;
}

const mostWaiting = 100;

/** Interrupted, settled or refused: what nobody would hear of otherwise. */
const always = /_(interrupted|summary|settled|intent_failed)$|^native_open_result$/;
const isReplayable = ({ name, fields }: TelemetryEvent): boolean =>
  /^(up|down)load_result$/.test(name) ? fields.result !== 'success' : always.test(name);

const idsOf = (records: readonly ReportRecord[]) => records.map(({ eventId }) => eventId);

/** Tells the collector what becomes of transfers. Nobody who reports here waits, or hears of a failure. */
export class TelemetryClient {
  private makeSender?: (hooks: Hooks) => Sender;
  private sender?: Sender;
  private uid = '';
  /** Until there is somebody to send them. */
  private waiting: TelemetryEvent[] = [];
  private readonly replays: ReplayQueue;
  private emitted = 0;
  private dropped = 0;
  private sendFail = 0;
  private offlineReplayed = 0;

  constructor(private readonly needs: Needs) {
    this.replays = new ReplayQueue(needs.storage);
  }

  start(identity: Identity, makeSender: (hooks: Hooks) => Sender): void {
    if (this.makeSender) return;
    this.makeSender = makeSender;
    // First: what has waited for a sender is kept in the same place.
    this.replays.load();
    this.connect();
    const replayed = this.needs.isOnline() ? this.replay() : 0;
    this.emit('app_boot', {
      schemaVersion: '2',
      ...identity,
      oxwellReady: 'true',
      bootId: crypto.randomUUID(),
      replayedFromDiskCount: String(replayed),
    });
  }

  emit<Name extends TelemetryEventName>(name: Name, fields: TelemetryFieldsOf<Name>): void {
    const given = Object.entries(fields as Record<string, string | undefined>).filter(([, value]) => value);
    const event = { name, fields: Object.fromEntries(given) as Record<string, string> };
    if (this.sender) this.sendFirst(event);
    else {
      this.waiting.push(event);
      if (this.waiting.length > mostWaiting) {
        this.waiting.shift();
        this.dropped++;
      }
    }
  }

  setUid(uid: string): void {
    this.uid = normalizeTarrowUid(uid);
    this.sender?.setConfig({ uid: this.uid });
    if (this.uid && this.needs.isOnline()) this.replay();
  }

  /** Answers how many events are sent again. */
  replay(): number {
    this.connect();
    if (!this.sender || !this.replays.length) return 0;
    const entries = this.replays.release(hashAccountScope(this.uid));
    for (const { name, fields, fromDisk } of entries)
      this.send({ name, fields: { ...fields, ...(fromDisk && { replayedFromDisk: 'true' }) } });
    this.offlineReplayed += entries.length;
    return entries.length;
  }

  /** The page goes: all that waits leaves now. */
  leave(): void {
    if (this.sender) this.sender.sendNow = true;
  }

  /** How the client itself does. */
  health() {
    this.connect();
    const { emitted, dropped, sendFail, offlineReplayed, replays } = this;
    return {
      oxwellReady: this.sender !== undefined,
      emitted,
      dropped: dropped + replays.dropped,
      sendFail,
      offlineQueueDepth: replays.length,
      offlineReplayed,
      offlineExpired: replays.expired,
      offlineSkippedScope: replays.skipped,
    };
  }

  /** A sender that has given up is replaced when there is something to tell. */
  private connect(): void {
    if (this.sender || !this.makeSender) return;
    try {
      this.sender = this.makeSender({
        uid: this.uid,
        onLeftOut: records => this.replays.strike(idsOf(records)),
        onSendFail: (records, failure) => this.noteFailure(records, failure),
        onSended: (records, { isErr, result }) => {
          // What the browser takes from a page that goes may get lost: told twice, it still has one id.
          if (!isErr && result !== true) this.replays.strike(idsOf(records));
        },
        onDestroyed: () => {
          this.sender = undefined;
          this.replays.giveAllBack();
        },
      });
    } catch (error) {
      log.warn('[tarrow] init failed:', error);
      return;
    }
    for (const event of this.waiting.splice(0)) this.sendFirst(event);
  }

  private sendFirst(event: TelemetryEvent): void {
    if (isReplayable(event)) this.replays.add(event, hashAccountScope(this.uid));
    this.send(event);
  }

  private send({ name, fields }: TelemetryEvent): void {
    this.sender?.reportEvent({ name, ...fields });
    this.emitted++;
  }

  private noteFailure(records: readonly ReportRecord[], failure: unknown): void {
    this.sendFail += Math.max(1, records.length);
    this.replays.giveBack(idsOf(records));
    log.warn('[tarrow] send failed', {
      count: records.length,
      err: cut(withoutPrivateParts(textOfError(failure)), 64),
      queuedReplay: this.replays.length,
      events: records
        .slice(0, 10)
        .map(({ name, eventId, result, stage, errorCategory, errorCode, taskId }) => ({
          name,
          eventId,
          result,
          stage,
          errorCategory,
          errorCode,
          taskId,
        })),
    });
  }
}
