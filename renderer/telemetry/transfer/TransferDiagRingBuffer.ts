import { cut, withoutPrivateParts } from '../../../common/telemetry/cleanText';
import { longestDiagTexts } from '../../../common/telemetry/longestDiagTexts';

/** "P0" are failures and what happens to the machine, "P1" is ordinary progress. Of "P2", equal ones become one. */
export interface TransferDiagEntry {
  ts: number;
  priority: 'P0' | 'P1' | 'P2';
  kind: string;
  journeyId?: string;
  taskId?: string;
  batchId?: string;
  direction?: string;
  stage?: string;
  result?: string;
  errorCategory?: string;
  errorCode?: string;
  httpStatus?: string;
  downloadHost?: string;
  xTraceId?: string;
  osErrno?: string;
  detail?: string;
  /** So many equal entries came one after the other. */
  repeatCount?: number;
}

export interface TransferDiagDump {
  triggerReason: string;
  dumpedAt: number;
  journeyId?: string;
  journeyTrail: TransferDiagEntry[];
  recentGlobalEnv: TransferDiagEntry[];
}

interface Journey {
  hasP0: boolean;
  updatedAt: number;
  entries: TransferDiagEntry[];
}

interface Options {
  onDump(dump: TransferDiagDump): void;
  /** Gets the gravest entries: the host still has them when the page is dead. */
  onMirrorP0(entries: TransferDiagEntry[]): void;
}

const limits = { global: 50, journeys: 50, inJourney: 20, mirrored: 100, dumps: 20, dumpLetters: 262_144 };
const cooldownMs = 60_000;
const mirrorMs = 5000;
const { detail: longestDetail, ...longest } = longestDiagTexts;
const worthALook = ['verify_failed', 'watchdog', 'app_restart', 'unknown'];

/** A short trail of what happened to transfers. It is written to the log when a failure is worth a closer look. */
export class TransferDiagRingBuffer {
  private globalRing: TransferDiagEntry[] = [];
  private readonly journeys = new Map<string, Journey>();
  private readonly lastDumps = new Map<string, number>();
  private pendingP0: TransferDiagEntry[] = [];
  private mirrorTimer?: ReturnType<typeof setTimeout>;
  private dumpCount = 0;

  constructor(private readonly options: Options) {}

  record(given: Omit<TransferDiagEntry, 'ts'>): void {
    const entry = { ...given, ts: Date.now() };
    const isGrave = entry.priority === 'P0';
    if (!entry.journeyId || isGrave) pushByPriority(this.globalRing, entry, limits.global);
    if (entry.journeyId) {
      const journey = this.journeys.get(entry.journeyId) ?? this.addJourney(entry.journeyId);
      journey.updatedAt = entry.ts;
      journey.hasP0 ||= isGrave;
      pushByPriority(journey.entries, entry, limits.inJourney);
    }
    if (!isGrave) return;
    this.pendingP0 = [...this.pendingP0, entry].slice(-limits.mirrored);
    this.mirrorTimer ??= setTimeout(() => this.flushMirrorNow(), mirrorMs);
  }

  /** Writes the trail of a failure that says too little by itself, or that has come back. */
  dumpIfWorthIt(
    journeyId: string,
    {
      result,
      errorCategory,
      attemptSeq,
    }: Record<'result' | 'errorCategory', string> & { attemptSeq: number },
  ): void {
    if (result !== 'failed' && result !== 'unknown') return;
    if (worthALook.includes(errorCategory)) this.dump(journeyId, `category:${errorCategory}`);
    else if (attemptSeq >= 2) this.dump(journeyId, `repeated_failure:attempt_${attemptSeq}`);
  }

  getSnapshot(journeyId?: string): TransferDiagDump {
    return this.dumpOf('manual_snapshot', journeyId);
  }

  flushMirrorNow(): void {
    clearTimeout(this.mirrorTimer);
    this.mirrorTimer = undefined;
    if (this.pendingP0.length) this.options.onMirrorP0(this.pendingP0.map(clampDiagEntry));
    this.pendingP0 = [];
  }

  clear(): void {
    this.flushMirrorNow();
    this.globalRing = [];
    this.journeys.clear();
    this.lastDumps.clear();
    this.dumpCount = 0;
  }

  private addJourney(id: string): Journey {
    if (this.journeys.size >= limits.journeys) {
      this.journeys.delete(this.leastNeeded());
    }
    const journey: Journey = { hasP0: false, updatedAt: 0, entries: [] };
    this.journeys.set(id, journey);
    return journey;
  }

  /** The journey that has been quiet for longest. Those with a grave entry come much later. */
  private leastNeeded(): string {
    let [found, rank] = ['', Number.POSITIVE_INFINITY];
    for (const [id, { hasP0, updatedAt }] of this.journeys) {
      const own = hasP0 ? updatedAt * 2 : updatedAt;
      if (own < rank) [found, rank] = [id, own];
    }
    return found;
  }

  private dump(journeyId: string, reason: string): void {
    const now = Date.now();
    const last = this.lastDumps.get(journeyId);
    if (this.dumpCount >= limits.dumps || (last !== undefined && now - last < cooldownMs)) return;
    this.lastDumps.set(journeyId, now);
    this.dumpCount++;
    this.options.onDump(this.dumpOf(reason, journeyId));
  }

  private dumpOf(triggerReason: string, journeyId?: string): TransferDiagDump {
    const journeyTrail = (this.journeys.get(journeyId ?? '')?.entries ?? []).map(clampDiagEntry);
    const recentGlobalEnv = this.globalRing.slice(-15).map(clampDiagEntry);
    const dump = { triggerReason, dumpedAt: Date.now(), journeyId, journeyTrail, recentGlobalEnv };
    while (JSON.stringify(dump).length > limits.dumpLetters) {
      const longer = [recentGlobalEnv, journeyTrail].find(({ length }) => length > 5);
      if (!longer) break;
      longer.shift();
    }
    return dump;
  }
}

/** As it may be written down. Most entries never are, so this waits until then. */
function clampDiagEntry(entry: TransferDiagEntry): TransferDiagEntry {
  const { ts, priority, kind, repeatCount, detail = '' } = entry;
  const short = Object.entries(longest).map(([name, most]) => [name, textOf(entry, name)?.slice(0, most)]);
  const cleaned = ['detail', cut(withoutPrivateParts(detail), longestDetail)];
  const repeats = repeatCount === undefined ? {} : { repeatCount };
  return {
    ts,
    priority,
    kind,
    ...repeats,
    ...Object.fromEntries([...short, cleaned].filter(([, text]) => text)),
  };
}

const textOf = (entry: TransferDiagEntry, name: string) =>
  entry[name as keyof TransferDiagEntry] as string | undefined;

const isSame = (a: TransferDiagEntry, b: TransferDiagEntry): boolean =>
  a.kind === b.kind && a.journeyId === b.journeyId && a.detail === b.detail && a.result === b.result;

/** What matters less makes room for what matters more, and of the same the oldest. */
export function pushByPriority(list: TransferDiagEntry[], entry: TransferDiagEntry, most: number): void {
  const last = list.at(-1);
  if (last?.priority === 'P2' && entry.priority === 'P2' && isSame(last, entry)) {
    list[list.length - 1] = { ...last, repeatCount: (last.repeatCount ?? 1) + 1, ts: entry.ts };
    return;
  }
  if (list.length >= most) {
    const lowest = (['P2', 'P1', 'P0'] as const).find(each =>
      list.some(({ priority }) => priority === each),
    )!;
    if (entry.priority > lowest) return;
    list.splice(
      list.findIndex(({ priority }) => priority === lowest),
      1,
    );
  }
  list.push(entry);
}
