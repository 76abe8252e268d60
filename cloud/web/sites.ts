import type { Route } from '../route';

const page = (host: string, title: string): Route => ({
  host,
  method: 'GET',
  path: '/',
  run: () => ({
    headers: { 'content-type': 'text/html; charset=utf-8' },
    body: `<!doctype html><html lang="zh-CN"><title>${title}</title><h1>${title}</h1></html>`,
  }),
});

export const siteRoutes: Route[] = [
  page('www.harbel.localhost', 'Harbel'),
  page('support.harbel.localhost', 'Harbel 帮助与反馈'),
];
