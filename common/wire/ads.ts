/** What the ad platform is asked for. It knows people by their account or by what a sign-in provider calls them. */
export interface AdsRequest {
  lstPos: { posId: number; nNeedCnt: number }[];
  stComminfo: AdsAudience;
}

export type AdsAudience = { lUin: number } | { strOpenId: string };

export interface AdsAnswer {
  /** 0 for success. */
  code: number;
  /** By the position's number. */
  data: { mapAds: Record<string, { lst: RawAd[] }> };
}

export interface RawAd {
  iAdId: number;
  traceinfo: string;
  argList: { img: string; link: string; text: string };
}
