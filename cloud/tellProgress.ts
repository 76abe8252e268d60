import type { ServerResponse } from 'node:http';

const everyMs = 2000;

/**
 * A block on a slow line and the check of a big file take longer than a client waits for a silent server. So it hears
 * of every step. Answers how to stop that, which must be before the answer.
 */
export function tellProgress(response: ServerResponse, received: () => number): () => void {
  let before = 0;
  const timer = setInterval(() => {
    if (response.req.complete || received() > before) response.writeProcessing();
    before = received();
  }, everyMs);
  return () => clearInterval(timer);
}
