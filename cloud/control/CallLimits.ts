/** How often an account may call a command, and how often it has. */
export class CallLimits {
  /** The most entries that one request may name. */
  batch = 100;
  private limits = new Map<string, { calls: number; seconds: number }>();
  private recent = new Map<string, number[]>();

  set(name: string, calls: number, seconds: number): void {
    this.limits.set(name, { calls, seconds });
  }

  clear(): void {
    this.batch = 100;
    this.limits.clear();
    this.recent.clear();
  }

  /** Counts the call unless it is one too many. */
  admits(uid: number, name: string): boolean {
    const limit = this.limits.get(name);
    if (!limit) return true;
    const caller = `${uid} ${name}`;
    const since = Date.now() - limit.seconds * 1000;
    const times = (this.recent.get(caller) ?? []).filter(time => time > since);
    this.recent.set(caller, times);
    if (times.length >= limit.calls) return false;
    times.push(Date.now());
    return true;
  }
}
