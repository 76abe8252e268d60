import { translate } from '../foundation/i18n/i18n';
import type { AlbumGroup } from './records';

/** Photos that are in no album. The service lists them as one. */
export const isUngrouped = ({ groupName }: AlbumGroup): boolean => groupName === '未分组';

/** In the language of the page. */
export const albumNameOf = (group: AlbumGroup): string =>
  isUngrouped(group) ? translate('未分组') : group.groupName;
