import { parentPort } from 'node:worker_threads';
import type { PlacingAnswer, PlacingOrder } from './Placer';
import { type Placed, placeFile, takeBack, writeAndPlace } from './placing';

/** Writes and places all files that were finished in one turn of the host's loop. */
parentPort!.on('message', ({ writes, jobs, contents }: PlacingOrder) => {
  const answers: PlacingAnswer[] = [];
  let start = 0;
  for (const [id, file, target, end] of writes) {
    const content = contents.subarray(start, end);
    answers.push(answerOf(id, () => writeAndPlace(file, target, content)));
    start = end;
  }
  for (const job of jobs)
    answers.push(
      answerOf(job.id, () =>
        job.kind === 'place' ? placeFile(job.placement) : takeBack(job.target, job.placed),
      ),
    );
  parentPort!.postMessage(answers);
});

function answerOf(id: number, run: () => Placed): PlacingAnswer {
  try {
    return [id, run()];
  } catch (error) {
    const { code, message } = error as NodeJS.ErrnoException;
    return [id, undefined, { code, message }];
  }
}
