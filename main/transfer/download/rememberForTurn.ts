/** Asks once for all that begins in one turn of the loop: many downloads do, and nearly all into one folder. */
export function rememberForTurn<Answer>(ask: (folder: string) => Answer): (folder: string) => Answer {
  const known = new Map<string, Answer>();
  return folder => {
    if (!known.size) setImmediate(() => known.clear());
    if (!known.has(folder)) known.set(folder, ask(folder));
    return known.get(folder)!;
  };
}
