const lookMs = 250;
const longestGapMs = 1000;

/** Watches this machine from now on. The answer ends that, and tells whether it has stood still for a while. */
export function watchForStandstill(): () => boolean {
  let lookedAt = performance.now();
  let hasStoodStill = false;
  const look = () => {
    const now = performance.now();
    hasStoodStill ||= now - lookedAt > longestGapMs;
    lookedAt = now;
  };
  const timer = setInterval(look, lookMs);
  return () => {
    clearInterval(timer);
    look();
    return hasStoodStill;
  };
}
