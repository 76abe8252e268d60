import type { Ref } from 'react';
import type { ViewMode } from '../../fileList/controls/ViewSwitch';
import type { GroupCollapse } from './useGroupCollapse';

export type DateGranularity = 'year' | 'month' | 'day';

/** How the album page shows photos. */
export interface PhotoViewProps {
  viewMode: ViewMode;
  dateGranularity: DateGranularity;
  groupCollapse: GroupCollapse;
  /** Leads to the newest photo. */
  toTop?: Ref<(behavior: ScrollBehavior) => void>;
}
