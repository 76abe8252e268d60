import { parentPort } from 'node:worker_threads';
import type { PlacingAnswer, PlacingOrder } from './Placer';
import { type Placed, placeFile, takeBack, writeAndPlace } from './placing';

/** With these the host can already begin the next downloads while this thread goes on. */
const answersAtOnce = 3;

let answers: PlacingAnswer[] = [];

/** Writes and places all files that were finished in one turn of the host's loop. */
parentPort!.on('message', ({ writes, jobs }: PlacingOrder) => {
  for (const [id, file, target, content] of writes) answer(id, () => writeAndPlace(file, target, content));
  for (const job of jobs)
    answer(job.id, () =>
      job.kind === 'place' ? placeFile(job.placement) : takeBack(job.target, job.placed),
    );
  send();
});

function answer(id: number, run: () => Placed): void {
  try {
    answers.push([id, run()]);
  } catch (error) {
    const { code, message } = error as NodeJS.ErrnoException;
    answers.push([id, undefined, { code, message }]);
  }
  if (answers.length === answersAtOnce) send();
}

function send(): void {
  if (answers.length) parentPort!.postMessage(answers);
  answers = [];
}
