import { randomUUID } from 'node:crypto';
import { stat } from 'node:fs/promises';
import type { WorkPace } from '../control/WorkPace';
import { Refusal } from '../refusal';
import type { DriveNode } from '../store/NodeTable';
import type { Store } from '../store/Store';
import { sha1Of } from '../store/sha1Of';
import { convertPdf, NothingToConvertError, type OfficeEnding } from './convertPdf';
import { MissingProgramError } from './MissingProgramError';

interface PdfOrder {
  /** The file's key. */
  pdf: string;
  /** Of the new document, without its ending. */
  name: string;
  ending: OfficeEnding;
}

export type PdfOutcome =
  | { state: 'running' | 'cancelled' }
  | { state: 'failed'; reason: string }
  | { state: 'done'; file: DriveNode };

interface Conversion {
  uid: number;
  started: number;
  outcome: PdfOutcome;
  stop: AbortController;
  ended: Promise<void>;
}

/** In milliseconds: after this time, half of what is left counts as done. */
const usualTime = 4000;

/** Makes office documents of PDFs in the drive, and puts them beside. */
export class PdfConversions {
  private readonly tasks = new Map<string, Conversion>();

  constructor(
    private readonly store: Store,
    private readonly pace: WorkPace,
  ) {}

  /** Answers the task's id. */
  add(uid: number, order: PdfOrder): string {
    const { drive, rights } = this.store;
    const pdf = rights.find('read', uid, order.pdf);
    if (!pdf?.sha || pdf.doc_type) throw new Refusal(1020);
    // How large the new document will be shows only at the end.
    const folder = rights.folder('add', uid, pdf.parent);
    if (drive.freeSpace(folder.uid) < pdf.size) throw new Refusal(1053);
    const task: Conversion = {
      uid,
      started: Date.now(),
      outcome: { state: 'running' },
      stop: new AbortController(),
      ended: Promise.resolve(),
    };
    task.ended = this.run(task, pdf, order);
    const id = randomUUID();
    this.tasks.set(id, task);
    return id;
  }

  progress(uid: number, id: string): PdfOutcome & { percent: number } {
    const { outcome, started } = this.find(uid, id);
    const guess = 1 - 2 ** ((started - Date.now()) / usualTime);
    const percent = 100 * (this.pace.seconds ? this.pace.reached(started) : guess);
    return { ...outcome, percent: Math.min(99, Math.max(1, Math.round(percent))) };
  }

  /** After the answer no document appears any more. */
  async cancel(uid: number, id: string): Promise<void> {
    const { stop, ended } = this.find(uid, id);
    stop.abort();
    await ended;
  }

  stop(): void {
    for (const { stop } of this.tasks.values()) stop.abort();
  }

  private find(uid: number, id: string): Conversion {
    const task = this.tasks.get(id);
    if (task?.uid !== uid) throw new Refusal(1020, 'no task');
    return task;
  }

  private async run(task: Conversion, pdf: DriveNode, { name, ending }: PdfOrder): Promise<void> {
    const { uid, started, stop } = task;
    const { signal } = stop;
    const { blobs, drive, clock } = this.store;
    try {
      const source = blobs.pathOf(pdf.sha!);
      const file = await convertPdf({ source, ending, signal }, async made => {
        const { size } = await stat(made);
        const sha = (await sha1Of(made, signal))!;
        await this.pace.rest(started, signal);
        signal.throwIfAborted();
        blobs.copy(made, sha);
        const content = { name: `${name}.${ending}`, sha, size, created: clock.now() };
        return drive.place(uid, { ...content, parent: pdf.parent, replaces: 0 });
      });
      task.outcome = { state: 'done', file };
    } catch (error) {
      task.outcome = signal.aborted ? { state: 'cancelled' } : { state: 'failed', reason: reasonOf(error) };
    }
  }
}

function reasonOf(error: unknown): string {
  const isKnown = [Refusal, NothingToConvertError, MissingProgramError].some(kind => error instanceof kind);
  if (isKnown) return (error as Error).message;
  console.error('A PDF could not be converted:', error);
  return '';
}
