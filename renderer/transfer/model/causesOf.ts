const deepest = 4;

/** An error and what has caused it, the nearest first. */
export function* causesOf(error: unknown): Generator<Record<string, unknown>> {
  let value = error;
  for (let level = 0; level < deepest && typeof value === 'object' && value !== null; level++) {
    yield value as Record<string, unknown>;
    value = (value as { cause?: unknown }).cause;
  }
}
