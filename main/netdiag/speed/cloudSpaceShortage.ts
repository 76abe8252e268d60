import { formatDiagSize } from '../../../common/netDiag';

const spareSpace = 256 * 2 ** 20;

/** Nothing when there is room, or when nobody knows. */
export function cloudSpaceShortage(free: number | undefined, needed: number): string | undefined {
  const wanted = needed + spareSpace;
  if (free === undefined || free < 0 || free >= wanted) return undefined;
  return `云端剩余空间不足：需要约 ${formatDiagSize(wanted)}，剩余 ${formatDiagSize(free)}`;
}
