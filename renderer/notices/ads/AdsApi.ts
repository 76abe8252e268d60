import '../../../bridge/page/globals';
import type { AdsAnswer, AdsAudience, AdsRequest } from '../../../common/wire/ads';
import type { RequestService } from '../../foundation/request/RequestService';

export interface AdItem {
  adId: string;
  traceInfo: string;
  imageUrl: string;
  linkUrl: string;
  text: string;
}

interface AdsWish {
  posId: number;
  needCount: number;
  identity: AdsAudience;
}

export interface AdReport {
  ad: AdItem;
  action: 'show' | 'click';
  /** Empty for somebody whom the ad platform doesn't know. */
  uid: string | number;
}

const actions = {
  show: { trace_num: 1, action_id: 101 },
  click: { trace_num: 2, action_id: 102 },
};

/** The ad platform, which knows nothing of the product's sessions. */
export class AdsApi {
  constructor(private readonly request: Pick<RequestService, 'rest'>) {}

  async fetchAds({ posId, needCount, identity }: AdsWish): Promise<AdItem[]> {
    const body: AdsRequest = { lstPos: [{ posId, nNeedCnt: needCount }], stComminfo: identity };
    const answer = await this.request.rest<AdsAnswer>({
      method: 'POST',
      url: vdBuild.adsAddress,
      body,
      isForeign: true,
    });
    return adsIn(answer, posId);
  }

  async reportAction({ ad, action, uid }: AdReport): Promise<void> {
    const now = Date.now();
    const body = {
      uid,
      trace_id: `${uid}_${now}`,
      appid: vdBuild.adPageId,
      page_id: vdBuild.adPageId,
      item_id: ad.adId,
      oper_time: now,
      action_value: 1,
      trigger_info: ad.traceInfo,
      ...actions[action],
    };
    await this.request.rest({ method: 'POST', url: vdBuild.adReportAddress, body, isForeign: true });
  }
}

/** Whatever the platform leaves out or words strangely is empty. */
export function adsIn(answer: unknown, posId: number): AdItem[] {
  const { code, data } = Object(answer);
  const list: unknown = data?.mapAds?.[posId]?.lst;
  if (code !== 0 || !Array.isArray(list)) return [];
  return list.map(Object).map(({ iAdId, traceinfo, argList }) => ({
    adId: String(iAdId ?? ''),
    traceInfo: textOf(traceinfo),
    imageUrl: textOf(argList?.img),
    linkUrl: textOf(argList?.link),
    text: textOf(argList?.text),
  }));
}

const textOf = (value: unknown): string => (typeof value === 'string' ? value : '');
