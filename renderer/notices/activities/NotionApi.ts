import { harbelActClient } from '../../../common/wire/harbelActClient';
import type { RequestService } from '../../foundation/request/RequestService';

/** These commands know the clients by one number, and go to no test environment. */
const msgHead = { appid: 30151, type: 1, env_id: '' };

/** Activities of the service itself. */
export class NotionApi {
  constructor(private readonly request: Pick<RequestService, 'webapp'>) {}

  fetchActNotionInfo = () => this.request.webapp({ ...harbelActClient.HarbelActGetNotion, msgHead });

  closeActYellowbar = ({ actId }: { actId: number }) =>
    this.request.webapp({ ...harbelActClient.HarbelActCloseYellowBar, msgHead, data: { act_id: actId } });
}
