import type { NetDiagRun } from '../../common/netDiag';

/** Tells the window something; unless it is passing, whoever joins the run later hears it, too. */
export type TellWindow = (push: () => void, isPassing?: boolean) => void;

interface Run extends NetDiagRun {
  /** Settles when the run before it has cleared up. */
  turn: Promise<unknown>;
  report: Promise<unknown>;
  told: (() => void)[];
  /** It still clears up after an account that has gone. */
  isOver: boolean;
}

/** Two diagnoses at once would each measure the other one: whatever windows ask, there is one at a time. */
export class DiagRuns {
  private current: Run | undefined;

  /** Nothing between the runs. */
  get running(): NetDiagRun | undefined {
    if (!this.current || this.current.isOver) return undefined;
    const { kind, includeFolder } = this.current;
    return { kind, includeFolder };
  }

  /** Whoever asks for what is under way hears what it has told so far, and gets its report. */
  start<Report>(
    { kind, includeFolder }: NetDiagRun,
    work: (tell: TellWindow) => Promise<Report>,
  ): Promise<Report> {
    const before = this.current;
    if (before && !before.isOver) {
      if (before.kind !== kind) return Promise.reject(new Error('另一项诊断正在进行，请稍候'));
      for (const push of before.told) push();
      return before.report as Promise<Report>;
    }
    const tell: TellWindow = (push, isPassing = false) => {
      if (run.isOver) return;
      if (!isPassing) run.told.push(push);
      push();
    };
    const turn = Promise.resolve(before?.report).catch(() => {});
    const report = turn
      .then(() => work(tell))
      .finally(() => {
        if (this.current === run) this.current = undefined;
      });
    const run: Run = { kind, includeFolder, turn, report, told: [], isOver: false };
    this.current = run;
    return report;
  }

  /** Answers when the work of the newest run has begun. Before, there is nothing to stop. */
  async begun(): Promise<void> {
    await this.current?.turn;
  }

  /** The account's speed tests only clear up from now on. Nobody else shares them. */
  endAccount(): void {
    if (this.current && this.current.kind !== 'connectivity') this.current.isOver = true;
  }
}
