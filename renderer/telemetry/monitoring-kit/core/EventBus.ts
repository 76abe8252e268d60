import type { ReportRecord } from '../../../../common/telemetry/reportBody';

export interface KitEvents {
  configChange: undefined;
  sampleChange: undefined;
  /** A visit has begun after the first. */
  sessionRebuild: undefined;
  requestSessionRebuild: undefined;
  errorOccurred: readonly ReportRecord[];
}

type Listener<Value> = (value: Value) => void;

/** What the parts of one instance tell each other. */
export class EventBus {
  private readonly listeners = new Map<string, Set<Listener<never>>>();

  on<Name extends keyof KitEvents>(name: Name, listener: Listener<KitEvents[Name]>): () => void {
    const all = this.listeners.get(name) ?? new Set();
    this.listeners.set(name, all);
    all.add(listener);
    return () => all.delete(listener);
  }

  emit<Name extends keyof KitEvents>(name: Name, value: KitEvents[Name]): void {
    for (const listener of [...(this.listeners.get(name) ?? [])])
      (listener as Listener<KitEvents[Name]>)(value);
  }

  clear(): void {
    this.listeners.clear();
  }
}
