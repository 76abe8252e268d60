import { createMainLogger } from '../../log/logger';

const log = createMainLogger('upload-service');
const periodMs = 1000;

/** What happened to the tasks of one kind within the second. */
export class TaskActivity {
  private created = 0;
  private readonly sent = new Set<string>();
  /** Have sent progress, and haven't ended. */
  private readonly running = new Set<string>();
  private mostRunning = 0;

  constructor(private readonly live: () => number) {}

  countCreated(): void {
    this.created++;
  }

  countFrame(fileId: string): void {
    this.sent.add(fileId);
    this.running.add(fileId);
    this.mostRunning = Math.max(this.mostRunning, this.running.size);
  }

  end(fileId: string): void {
    this.running.delete(fileId);
  }

  takeCounts(): number[] {
    const counts = [this.created, this.mostRunning, this.sent.size, this.live()];
    this.created = 0;
    this.sent.clear();
    this.mostRunning = this.running.size;
    return counts;
  }
}

/** Notes each second how many files are hashed and uploaded, while any are. Answers its stop. */
export function probeUploads(hashes: TaskActivity, uploads: TaskActivity): () => void {
  const timer = setInterval(() => {
    const ofHashes = hashes.takeCounts();
    const pairs = uploads.takeCounts().map((count, index) => [ofHashes[index], count]);
    if (!pairs.flat().some(Boolean)) return;
    const [created, mostRunning, frames, live] = pairs.map(pair => pair.join('/'));
    log.info(
      `[upload-probe] created(sha/up)=${created} nativeMax(sha/up)=${mostRunning} frames(sha/up)=${frames} live(sha/up)=${live}`,
    );
  }, periodMs).unref();
  return () => clearInterval(timer);
}
