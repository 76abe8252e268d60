import type { UploadProgress } from '../types';
import type { UploadTask } from './UploadTask';

export const beatMs = 200;
const beatsOfRecent = 5000 / beatMs;
const beatsOfSpeed = 2000 / beatMs;
const longestStandstill = 90_000 / beatMs;

/** How a running upload fares. Counts beats, not time, for a computer that was asleep has missed nothing. */
export class UploadPulse {
  /** What had been moved at the last beats. */
  private readonly marks = [0];
  private quietBeats = 0;
  private signs = 0;
  private told = { uploadedSize: -1, speed: 0 };

  constructor(
    private readonly task: UploadTask,
    private readonly onProgress: (progress: Omit<UploadProgress, 'taskId'>) => void,
  ) {}

  /** Also true while the task waits for a turn: no standstill is its own then. */
  get isActive(): boolean {
    return this.quietBeats < beatsOfRecent;
  }

  beat(): void {
    const { moved, signs, isWaiting } = this.task;
    const isQuiet = moved === this.marks.at(-1) && signs === this.signs && !isWaiting;
    this.quietBeats = isQuiet ? this.quietBeats + 1 : 0;
    this.signs = signs;
    this.marks.push(moved);
    if (this.marks.length > beatsOfSpeed + 1) this.marks.shift();
    this.tell();
    if (this.quietBeats >= longestStandstill)
      this.task.finish(10002, 'upload stalled: no channel made progress');
  }

  tell(): void {
    const { uploadedSize } = this.task;
    const seconds = ((this.marks.length - 1) * beatMs) / 1000;
    const speed = seconds ? Math.round((this.marks.at(-1)! - this.marks[0]!) / seconds) : 0;
    if (uploadedSize === this.told.uploadedSize && speed === this.told.speed) return;
    this.told = { uploadedSize, speed };
    this.onProgress({ uploadedSize, speed, exSpeed: 0, adSpeed: 0, flowState: 0 });
  }
}
