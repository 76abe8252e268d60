import type { Theme } from '../../common/settings';
import { pageColours } from './pageColours';

/** Where the close mark leads; nobody ever arrives. */
export const closeAddress = 'about:blank?startup-close';

/** The start-up page as a data address: it needs no file and no script. */
export function startupPage(applicationName: string, theme: Theme): string {
  const name = applicationName.replace(/[&<>"']/g, sign => `&#${sign.charCodeAt(0)};`);
  const { frame, text, accent } = pageColours[theme];
  const policy = "default-src 'none'; style-src 'unsafe-inline'; base-uri 'none'; form-action 'none'";
  const html = `<!doctype html>
<html lang="zh-CN">
<head>
<meta charset="utf-8">
<meta http-equiv="Content-Security-Policy" content="${policy}">
<title>${name}</title>
<style>
  body { margin: 0; height: 100vh; display: flex; flex-direction: column; align-items: center;
    justify-content: center; gap: 24px; background: ${frame}; color: ${text};
    font: 20px system-ui, sans-serif; user-select: none; -webkit-app-region: drag; }
  button { position: fixed; top: 8px; right: 12px; padding: 0; border: 0; color: inherit; background: none;
    font: inherit; font-size: 24px; -webkit-app-region: no-drag; }
  i { width: 28px; height: 28px; box-sizing: border-box; border: 3px solid #8884; border-top-color: ${accent};
    border-radius: 50%; animation: turn 1s linear infinite; }
  @keyframes turn { to { transform: rotate(1turn); } }
</style>
</head>
<body aria-busy="true"><form><button formaction="${closeAddress}" aria-label="Close">×</button></form>${name}<i></i></body>
</html>`;
  return `data:text/html;charset=utf-8,${encodeURIComponent(html)}`;
}
