import type { DriveNode, NodeTable } from '../store/NodeTable';

export interface Listing {
  nodes: DriveNode[];
  finished: boolean;
  version: string;
  /** The version can't be continued. */
  overflow: boolean;
}

/**
 * A version is the account's change number at which a listing was true. While a folder is still listed page by page,
 * the place of the last entry follows it.
 */
interface Version {
  change: number;
  after?: { place: number; key: string };
}

const write = ({ change, after }: Version) => (after ? `${change}_${after.place}_${after.key}` : `${change}`);

function read(version: string): Version | undefined {
  const [, change, place, key] = /^(\d+)(?:_(-?\d+)_(\w+))?$/.exec(version) ?? [];
  if (change === undefined) return undefined;
  return { change: Number(change), ...(key && { after: { place: Number(place), key } }) };
}

interface Asked {
  folder: DriveNode;
  /** The account's present change number. */
  now: number;
  count: number;
}

/** The first page, from the given place on. */
export function firstPage(nodes: NodeTable, { folder, now, count }: Asked, start: number): Listing {
  return pageOf(nodes.childrenFrom(folder.key, start, count + 1), now, count);
}

/** The page after the one that had the version. */
export function nextPage(nodes: NodeTable, { folder, now, count }: Asked, version: string): Listing {
  const last = read(version);
  if (!last || !canContinue(last, folder, now)) return overflow(now);
  const { change, after } = last;
  // Behind the last page there is only what has changed since.
  const page = pageOf(after ? nodes.childrenAfter(folder.key, after, count + 1) : [], change, count);
  if (!page.finished) return page;
  // What has changed since the first page may have moved to a place that was listed before.
  const changed = nodes.childrenChangedSince(folder.key, change);
  const keys = new Set(changed.map(node => node.key));
  const unchanged = page.nodes.filter(node => !keys.has(node.key));
  return { ...page, nodes: [...unchanged, ...changed], version: write({ change: now }) };
}

export function changesSince(nodes: NodeTable, { folder, now, count }: Asked, version: string): Listing {
  const last = read(version);
  if (!last || !canContinue(last, folder, now)) return overflow(now);
  const changed = nodes.childrenChangedSince(folder.key, last.change, count + 1);
  if (changed.length > count) return overflow(now);
  return { nodes: changed, finished: true, version: write({ change: now }), overflow: false };
}

function pageOf(found: DriveNode[], change: number, count: number): Listing {
  const nodes = found.slice(0, count);
  const finished = found.length <= count;
  const after = finished ? undefined : nodes.at(-1);
  return { nodes, finished, version: write({ change, after }), overflow: false };
}

/** Nothing has left the folder, and the version is of this data, not of a folder that was replaced by an older one. */
const canContinue = ({ change }: Version, folder: DriveNode, now: number) =>
  folder.left_change <= change && change <= now;

const overflow = (now: number): Listing => ({
  nodes: [],
  finished: false,
  version: write({ change: now }),
  overflow: true,
});
