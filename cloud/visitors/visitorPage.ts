import { escapeHtml } from '../../common/escapeHtml';
import { withoutTurns } from '../../common/withoutTurns';
import { type Answer, html } from '../route';
import type { VisitorTexts } from './visitorTexts';

/** The pages show names that strangers have chosen, in a browser that may be signed in here. */
const policy = [
  "default-src 'none'",
  "style-src 'self'",
  "script-src 'self'",
  "img-src 'self'",
  "connect-src 'self'",
  "frame-src 'self'",
  "form-action 'self'",
  "base-uri 'none'",
  "frame-ancestors 'none'",
].join('; ');

interface Page {
  title: string;
  /** Markup, with every text from outside escaped. */
  body: string;
  /** Names of scripts in the pages folder. */
  scripts?: string[];
  status?: number;
}

/** A page for people who have been given a link. */
export const visitorPage = ({ lang }: VisitorTexts, { title, body, scripts = [], status }: Page): Answer => ({
  ...html(
    `<!doctype html>
<html lang="${lang}">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${escapeHtml(withoutTurns(title))}</title>
<link rel="stylesheet" href="/look/tokens.css">
<link rel="stylesheet" href="/pages/visitors.css">
${scripts.map(name => `<script type="module" src="/pages/${name}"></script>`).join('')}
<header><svg role="img" aria-label="Harbel" viewBox="0 0 80 34"><use href="/pages/drawings.svg#word-mark"/></svg></header>
<main>${body}</main>
</html>`,
    { 'content-security-policy': policy, 'referrer-policy': 'no-referrer' },
  ),
  status,
});

/** A name that somebody has chosen. */
export const nameMarkup = (name: string) => `<bdi>${escapeHtml(withoutTurns(name))}</bdi>`;

/** With a label it says something that no text beside it does. */
export const drawing = (name: string, label?: string) =>
  `<svg ${label ? `role="img" aria-label="${label}"` : 'aria-hidden="true"'} viewBox="0 0 24 24"><use href="/pages/drawings.svg#${name}"/></svg>`;

/** Opens the client, and tells those who have none where to get it. */
export const clientLinks = ({ say }: VisitorTexts, address: string, text: string) =>
  `<span class="client"><a class="main" href="${address}">${text}</a>
<a href="/download.html">${say('没有客户端？在此获取')}</a></span>`;

/** For links that have ended, and those that never were. */
export const notice = (texts: VisitorTexts, status: number, title: string, detail: string): Answer =>
  visitorPage(texts, { title, status, body: `<h1>${title}</h1><p>${detail}</p>` });

/** One page for whatever can't be seen: nobody learns which links there have been. */
export const gone = (texts: VisitorTexts): Answer =>
  notice(
    texts,
    404,
    texts.say('分享链接已失效'),
    texts.say('链接可能已被取消或已过期，请联系分享者重新分享。'),
  );
