import sharp from 'sharp';
import { renderSVG } from 'uqr';
import type { Cloud } from '../Cloud';
import { type Route, refuse } from '../route';

const dot = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAABAAAAAQCAMAAAAoLQ9TAAAAA1BMVEUPWFXFRQjAAAAADUlEQVQY02NgGAXIAAABEAAB7JfjegAAAABJRU5ErkJggg==',
  'base64',
);

const sails = ['#f2ae45', '#4678aa', '#b75f84', '#41855c', '#bd7138', '#79508a'];

/** A boat whose sail tells one account from the next. */
const avatar = (uid: number) => `
  <svg xmlns="http://www.w3.org/2000/svg" width="160" height="160" viewBox="0 0 80 80">
    <rect width="80" height="80" fill="#deeae6"/>
    <path d="M38 14v34H16z" fill="${sails[uid % sails.length]}"/><path d="M42 22v26h17z" fill="#8bbdb2"/>
    <path d="M12 52h56c-3 9-9 13-16 13H28c-7 0-13-4-16-13z" fill="#0f5855"/>
  </svg>`;

export const pictureRoutes = ({ config, store }: Cloud, host: string): Route[] => [
  {
    // Like the real picture hosts, this one forbids caching; the client keeps its preview pictures all the same.
    host: config.previewPictureHosts[0]!,
    method: 'GET',
    path: '/thumb.png',
    run: () => ({ headers: { 'content-type': 'image/png', 'cache-control': 'no-store' }, body: dot }),
  },
  {
    host,
    method: 'GET',
    path: '/avatar/*',
    async run(request) {
      const uid = Number(/^(\d+)\.png$/.exec(request.after('/avatar/'))?.[1]);
      if (!store.accounts.get(uid)) return refuse(404, 'Not found');
      return {
        headers: { 'content-type': 'image/png' },
        body: await sharp(Buffer.from(avatar(uid)))
          .png()
          .toBuffer(),
      };
    },
  },
  {
    host,
    method: 'GET',
    path: '/qrcode',
    run({ query }) {
      const ecc = (['L', 'M', 'Q', 'H'] as const).find(level => level === query.get('level'));
      const pixelSize = Math.min(20, Number(query.get('size')) || 5);
      const body = renderSVG((query.get('data') ?? '').slice(0, 1000), { ecc, pixelSize });
      return { headers: { 'content-type': 'image/svg+xml' }, body };
    },
  },
];
