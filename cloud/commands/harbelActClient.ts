import type { harbelActClient } from '../../common/wire/harbelActClient';
import type { Rows } from './row';

export const actClientRows: Rows<typeof harbelActClient> = {
  HarbelActGetNotion: (_account, _data, { control }) => ({ notion: control.promotions.notion }),
};
