/*
 * Answers the configured share address with a page that repeats the title, description and address
 * it was given, and posts nothing.
 */
import { escapeHtml } from '../../common/escapeHtml';
import type { Cloud } from '../Cloud';
import type { Route } from '../route';
import { page } from '../web/page';
import { visitorTexts } from './visitorTexts';

/** Stands for the social space, and shows what would be posted there. */
export function socialSpaceRoute({ config }: Cloud): Route {
  // Host and path are taken from the configured address, so that the route follows when it
  // changes.
  const { hostname, pathname } = new URL(config.ranvikShareAddress);
  return {
    host: hostname,
    method: 'GET',
    path: pathname,
    run(request) {
      const { lang, say } = visitorTexts(request);
      // Anybody can write such a link, so its values are escaped. A missing one leaves its place
      // empty.
      const given = (name: string) => escapeHtml(request.query.get(name) ?? '');
      return page({
        title: 'Ranvik',
        lang,
        body: `<main><h1>${given('title')}</h1><p>${given('desc')}</p><p>${given('url')}</p>
<p>${say('本机云代替空间显示这些内容，没有发布')}</p></main>`,
        headers: { 'content-security-policy': "default-src 'none'; style-src 'unsafe-inline'" },
      });
    },
  };
}
