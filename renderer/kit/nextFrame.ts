/** Runs the step on the next frame. A hidden tab draws one a second or none, so a timer does it as well. */
export function nextFrame(step: () => void): () => void {
  const stop = () => {
    cancelAnimationFrame(frame);
    clearTimeout(timer);
  };
  const run = () => {
    stop();
    step();
  };
  const frame = requestAnimationFrame(run);
  const timer = setTimeout(run, 100);
  return stop;
}
