import { escapeHtml } from '../../common/escapeHtml';
import type { Cloud } from '../Cloud';
import type { CloudRequest } from '../CloudRequest';
import { type Answer, html } from '../route';
import { signInTexts } from './signInTexts';

/** The light theme of the product's look, as far as these few pages need it. */
const style = `
  :root {
    color-scheme: light;
    --frame: #deeae6; --sheet: #fff; --text: #152221; --text-soft: #465655; --fill: rgba(16, 70, 66, .08);
    --press: rgba(16, 70, 66, .12); --line: #dde6e3; --line-strong: #748684; --accent: #0f5855;
    --accent-hover: #0b4745; --on-accent: #fff; --focus: #0f7f7a;
    --font: "PingFang SC", "Microsoft YaHei UI", "Microsoft YaHei", "Noto Sans CJK SC", sans-serif;
  }
  * { box-sizing: border-box; }
  body { margin: 0; background: var(--frame); color: var(--text); font: 400 14px/20px var(--font); }
  main { max-width: 640px; margin: 48px auto; padding: 32px; border-radius: 12px; background: var(--sheet);
    overflow-wrap: anywhere; }
  h1 { margin: 0 0 16px; font: 600 20px/28px var(--font); }
  p { margin: 0 0 16px; color: var(--text-soft); }
  a { color: var(--accent); }
  form { margin: 0; }
  .row { display: flex; flex-wrap: wrap; gap: 8px; }
  button {
    height: 36px; padding: 0 16px; border: 0; border-radius: 8px; background: var(--fill); color: var(--text);
    font: inherit; cursor: pointer;
  }
  button:hover { background: var(--press); }
  button.main { background: var(--accent); color: var(--on-accent); }
  button.main:hover { background: var(--accent-hover); }
  button.plain { background: none; color: var(--text-soft); }
  :focus-visible { outline: 2px solid var(--focus); outline-offset: 2px; }
  textarea {
    display: block; width: 100%; min-height: 160px; margin: 0 0 16px; padding: 8px 12px; resize: vertical;
    border: 1px solid var(--line-strong); border-radius: 8px; color: inherit; font: inherit;
  }
`;

interface Page {
  title: string;
  /** Markup, with every text from outside escaped. */
  body: string;
  /** Added to the common style. */
  style?: string;
  lang?: string;
  headers?: Answer['headers'];
}

export const page = ({ title, body, style: more = '', lang = 'zh-CN', headers }: Page): Answer =>
  html(
    `<!doctype html>
<html lang="${lang}">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${escapeHtml(title)}</title>
<style>${style}${more}</style>
${body}
</html>`,
    headers,
  );

/** A page that was reached without a session: it comes when the person has signed in. */
export function signInFirst(request: CloudRequest, { config }: Cloud): Answer {
  const { yelkAddress, siteAddress } = config;
  const target = encodeURIComponent(encodeURIComponent(`${siteAddress}/yelk_connect`));
  const { lang, text } = signInTexts(request);
  const policy = `default-src 'none'; style-src 'unsafe-inline'; script-src 'self'; frame-src ${yelkAddress} ${siteAddress}`;
  return {
    ...page({
      title: text('请先登录'),
      lang,
      style: 'iframe { display: block; width: 100%; height: 440px; border: 0; }',
      // The script listens before the frame can have an answer.
      body: `<script src="/pages/signIn.js"></script>
<main><h1>${text('请先登录')}</h1>
<iframe title="${text('登录')}" src="${yelkAddress}/connect/?redirect_uri=${target}"></iframe></main>`,
      headers: { 'content-security-policy': policy },
    }),
    status: 401,
  };
}
