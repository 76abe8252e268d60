import { createServiceToken } from '../../foundation/container/ServiceContainer';
import { DomainError } from '../../foundation/errors';
import { translate } from '../../foundation/i18n/i18n';
import type { AdItem, AdReport, AdsApi } from './AdsApi';
import type { AdsIdentity } from './adsIdentity';

/** Places for ads, by the platform's numbers, and how many are asked for. */
const adPositions = {
  webPayBox: { posId: 434, needCount: 1 },
  homeTopWording: { posId: 1447, needCount: 1 },
  vipPc: { posId: 1445, needCount: 3 },
  sharePc: { posId: 1446, needCount: 2 },
  webTips: { posId: 1444, needCount: 3 },
};

export type AdPosition = keyof typeof adPositions;

export class AdsError extends DomainError {
  override name = 'AdsError';

  constructor(cause: unknown) {
    super({ code: 'ads/fetch_failed', message: translate('广告拉取失败'), cause });
  }
}

interface Needs {
  api: AdsApi;
  getIdentity(): Promise<AdsIdentity | undefined>;
}

export const adsServiceToken = createServiceToken<AdsService>('AdsService');

export class AdsService {
  constructor(private readonly needs: Needs) {}

  /** None for somebody whom the platform doesn't know. */
  async fetchAds(position: AdPosition): Promise<AdItem[]> {
    try {
      const identity = await this.needs.getIdentity();
      if (!identity) return [];
      const { posId, needCount } = adPositions[position];
      return await this.needs.api.fetchAds({ posId, needCount, identity: identity.commonInfo });
    } catch (error) {
      throw new AdsError(error);
    }
  }

  reportShow = (ad: AdItem): Promise<void> => this.report(ad, 'show');

  reportClick = (ad: AdItem): Promise<void> => this.report(ad, 'click');

  /** A lost report is nobody's trouble. */
  private async report(ad: AdItem, action: AdReport['action']): Promise<void> {
    try {
      const identity = await this.needs.getIdentity();
      await this.needs.api.reportAction({ ad, action, uid: identity?.uid ?? '' });
    } catch {}
  }
}
