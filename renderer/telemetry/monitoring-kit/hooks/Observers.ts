/** Those who watch one function of the page. Whatever they do wrong, the page goes on. */
export class Observers<Watched> {
  private readonly all = new Set<Watched>();

  get isEmpty(): boolean {
    return this.all.size === 0;
  }

  add(observer: Watched): () => void {
    this.all.add(observer);
    return () => this.all.delete(observer);
  }

  tell(call: (observer: Watched) => void): void {
    for (const observer of [...this.all]) {
      try {
        call(observer);
      } catch {
        // The page must not notice.
      }
    }
  }
}
