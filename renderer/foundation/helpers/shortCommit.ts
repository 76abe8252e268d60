/** The beginning of a full commit id; other marks of a build stay as they are. */
export const shortCommit = (commit: string): string =>
  /^[0-9a-f]{40}$/i.test(commit) ? commit.slice(0, 7).toLowerCase() : commit;
