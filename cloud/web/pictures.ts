import type { Route } from '../route';

const picture = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAABAAAAAQCAMAAAAoLQ9TAAAAA1BMVEUPWFXFRQjAAAAADUlEQVQY02NgGAXIAAABEAAB7JfjegAAAABJRU5ErkJggg==',
  'base64',
);

/** Like the real picture hosts, this one forbids caching; the client keeps its preview pictures all the same. */
export const pictureRoutes: Route[] = [
  {
    host: 'thumb.harbel.localhost',
    method: 'GET',
    path: '/thumb.png',
    run: () => ({ headers: { 'content-type': 'image/png', 'cache-control': 'no-store' }, body: picture }),
  },
];
