import type { NetDiagKind } from '../../common/netDiag';

interface Run {
  kind: NetDiagKind;
  report: Promise<unknown>;
  /** It still clears up after an account that has gone. */
  isOver: boolean;
}

/** Two diagnoses at once would each measure the other one: whatever windows ask, there is one at a time. */
export class DiagRuns {
  private current: Run | undefined;

  /** Nothing between the runs. */
  get kind(): NetDiagKind | undefined {
    return this.current?.isOver ? undefined : this.current?.kind;
  }

  /** Whoever asks for what is under way gets its report. */
  start<Report>(kind: NetDiagKind, work: () => Promise<Report>): Promise<Report> {
    const before = this.current;
    if (this.kind === kind) return before!.report as Promise<Report>;
    if (this.kind) return Promise.reject(new Error('另一项诊断正在进行，请稍候'));
    const report = Promise.resolve(before?.report)
      .catch(() => {})
      .then(work)
      .finally(() => {
        if (this.current === run) this.current = undefined;
      });
    const run: Run = { kind, report, isOver: false };
    this.current = run;
    return report;
  }

  /** The speed tests of the account have been stopped. Nobody else shares them. */
  endAccount(): void {
    if (this.current && this.current.kind !== 'connectivity') this.current.isOver = true;
  }
}
