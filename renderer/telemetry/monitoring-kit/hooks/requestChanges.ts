/** The only ones that change what the page sends. */
export interface RequestChange {
  header?(address: string): { name: string; value: string } | undefined;
  address?(address: string): string | undefined;
}

/**
 * One list for the page; the fetch and XHR hooks look at it on each call.
 */
export const requestChanges: RequestChange[] = [];

export function changeRequests(change: RequestChange): () => void {
  requestChanges.push(change);
  return () => requestChanges.splice(requestChanges.indexOf(change), 1);
}

/**
 * Changes run in the order they were added, each on the address left by the one before; undefined
 * keeps it.
 */
export const changedAddress = (address: string): string =>
  requestChanges.reduce((current, change) => change.address?.(current) ?? current, address);

export const addedHeaders = (address: string): { name: string; value: string }[] =>
  requestChanges.flatMap(change => change.header?.(address) ?? []);
