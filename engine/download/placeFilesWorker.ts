import { parentPort } from 'node:worker_threads';
import type { PlacingAnswer, PlacingJob } from './Placer';
import { placeFile, takeBack, writeAndPlace } from './placing';

/** Writes and places all files that were finished in one turn of the host's loop. */
parentPort!.on('message', ({ jobs, contents }: { jobs: PlacingJob[]; contents: Uint8Array }) => {
  parentPort!.postMessage(jobs.map(job => answer(job, contents)));
});

function answer(job: PlacingJob, contents: Uint8Array): PlacingAnswer {
  try {
    return { id: job.id, placed: run(job, contents) };
  } catch (error) {
    const { code, message } = error as NodeJS.ErrnoException;
    return { id: job.id, error: { code, message } };
  }
}

function run(job: PlacingJob, contents: Uint8Array) {
  switch (job.kind) {
    case 'write':
      return writeAndPlace(job.placement, contents.subarray(job.start, job.end));
    case 'place':
      return placeFile(job.placement);
    case 'takeBack':
      takeBack(job.target, job.placed);
      return job.placed;
  }
}
