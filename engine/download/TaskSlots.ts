interface Task {
  /** It is its turn. */
  begin(): void;
}

/** Lets so many tasks transfer at once; the others wait in order. */
export class TaskSlots {
  private readonly inside = new Set<Task>();
  private readonly waiting = new Set<Task>();

  constructor(private size: number) {}

  resize(size: number): void {
    this.size = size;
    this.admit();
  }

  enter(task: Task): void {
    this.waiting.add(task);
    this.admit();
  }

  leave(task: Task): void {
    if (!this.waiting.delete(task) && this.inside.delete(task)) this.admit();
  }

  private admit(): void {
    for (const task of this.waiting) {
      if (this.inside.size >= this.size) return;
      this.waiting.delete(task);
      this.inside.add(task);
      task.begin();
    }
  }
}
