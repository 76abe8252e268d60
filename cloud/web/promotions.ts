import sharp from 'sharp';
import type { AdsAnswer, AdsRequest } from '../../common/wire/ads';
import type { Cloud } from '../Cloud';
import { json, type Route } from '../route';
import { page } from './page';
import { siteTexts } from './siteTexts';

/** The harbour at first light, with a lamp. */
const picture = `
  <svg xmlns="http://www.w3.org/2000/svg" width="720" height="480" viewBox="0 0 360 240">
    <rect width="360" height="240" fill="#deeae6"/>
    <circle cx="262" cy="84" r="30" fill="#f2ae45"/>
    <path d="M150 44v104H76z" fill="#0f5855"/><path d="M160 68v80h56z" fill="#8bbdb2"/>
    <path d="M60 158h196c-10 28-30 38-52 38h-92c-22 0-42-10-52-38z" fill="#143836"/>
    <path d="M0 206h360v34H0z" fill="#8bbdb2"/>
  </svg>`;

/** The ad platform, as far as clients see it, and the page and picture of an activity. */
export const promotionRoutes = ({ config, control }: Cloud, host: string): Route[] => [
  {
    host: config.adsHost,
    method: 'POST',
    path: new URL(config.adsAddress).pathname,
    async run(request) {
      const { lstPos = [] } = ((await request.json()) ?? {}) as Partial<AdsRequest>;
      const { ads } = control.promotions;
      const mapAds = ads.length
        ? Object.fromEntries(lstPos.map(({ posId, nNeedCnt }) => [posId, { lst: ads.slice(0, nNeedCnt) }]))
        : {};
      return json({ code: 0, data: { mapAds } } satisfies AdsAnswer);
    },
  },
  {
    host: config.adReportHost,
    method: 'POST',
    path: new URL(config.adReportAddress).pathname,
    async run(request) {
      control.adReports.push(await request.json());
      return json({ code: 0 });
    },
  },
  {
    host,
    method: 'GET',
    path: '/ads/*',
    run: async () => ({
      headers: { 'content-type': 'image/png' },
      body: await sharp(Buffer.from(picture)).png().toBuffer(),
    }),
  },
  {
    host,
    method: 'GET',
    path: '/activity.html',
    run(request) {
      const { lang, text } = siteTexts(request);
      return page({
        title: text('会员活动'),
        lang,
        style:
          'main { min-height: 100vh; margin: 0 auto; } img { width: 100%; height: 200px; border-radius: 8px; object-fit: cover; }',
        body: `<main><h1>${text('会员活动')}</h1>
<p><img src="/ads/activity.png" alt=""></p>
<a href="/vip" target="_blank">${text('会员中心')}</a></main>
<script type="module" src="/pages/keys.js"></script>`,
      });
    },
  },
];
