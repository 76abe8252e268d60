/** One work after another, whatever became of the one before. */
export class OneByOne {
  private last: Promise<unknown> = Promise.resolve();

  take<Answer>(work: () => Promise<Answer>): Promise<Answer> {
    const run = this.last.then(work, work);
    this.last = run;
    return run;
  }
}
