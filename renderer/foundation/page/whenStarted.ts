/** In milliseconds. Until then the client itself starts. */
const timeToStart = 2000;

/** Does what somebody may need soon, when nothing else is to do. Answers its stop. */
export function whenStarted(work: () => void): () => void {
  let idle = 0;
  const timer = setTimeout(() => {
    idle = requestIdleCallback(work);
  }, timeToStart);
  return () => {
    clearTimeout(timer);
    cancelIdleCallback(idle);
  };
}
