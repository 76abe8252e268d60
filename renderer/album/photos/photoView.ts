import type { GroupCollapse } from './useGroupCollapse';

export type DateGranularity = 'year' | 'month' | 'day';

/** How the album page shows photos. */
export interface PhotoViewProps {
  viewMode: 'list' | 'grid';
  dateGranularity: DateGranularity;
  groupCollapse: GroupCollapse;
}
