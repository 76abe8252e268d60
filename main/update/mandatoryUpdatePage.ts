import { readFileSync } from 'node:fs';
import path from 'node:path';
import { escapeHtml } from '../../common/escapeHtml';

/** Where the two buttons lead; nobody ever arrives. */
export const restartAddress = 'https://update.invalid/restart';
export const exitAddress = 'https://update.invalid/exit';

export interface MandatoryWindowOptions {
  targetVersion?: string;
  /** The update can't be prepared: there is nothing to do but to leave. */
  unavailable?: boolean;
}

export interface MandatoryPageOptions extends MandatoryWindowOptions {
  chinese: boolean;
  dark: boolean;
  version: string;
}

const policy = "default-src 'none'; style-src 'unsafe-inline'; img-src data:;";

const chineseTexts = {
  title: '当前版本已不再受支持',
  ready: '请重启应用完成更新，以继续使用。',
  unavailable: '暂时无法准备更新，请联网后重新启动应用。',
  version: '当前版本',
  restart: '重启更新',
  later: '暂不更新并退出',
  exit: '退出程序',
  note: '退出后，下次打开仍需完成更新才能继续使用',
};
const englishTexts: typeof chineseTexts = {
  title: 'This version is no longer supported',
  ready: 'Restart the app to finish updating and continue using it.',
  unavailable: 'Unable to prepare the update. Connect to the network and reopen the app.',
  version: 'Current version',
  restart: 'Restart and update',
  later: 'Exit without updating',
  exit: 'Exit without updating',
  note: 'An update will still be required the next time you open the app',
};

/** A whole page without scripts. The look is that of all pages, from their folder. */
export function renderMandatoryUpdatePage(options: MandatoryPageOptions, lookFolder: string): string {
  const { chinese, dark, unavailable, version, targetVersion } = options;
  const texts = chinese ? chineseTexts : englishTexts;
  const look = (name: string) => readFileSync(path.join(lookFolder, name), 'utf8');
  const logo = look('logo.svg');
  const target = !unavailable && targetVersion ? `&nbsp;→&nbsp;${escapeHtml(targetVersion)}` : '';
  const buttons = unavailable
    ? `<button class="main" formaction="${exitAddress}" autofocus>${texts.exit}</button>`
    : `<button class="main" formaction="${restartAddress}" autofocus>${texts.restart}</button>
<button formaction="${exitAddress}">${texts.later}</button>`;
  return `<!doctype html>
<html lang="${chinese ? 'zh-CN' : 'en'}" data-theme="${dark ? 'dark' : 'light'}">
<head>
<meta charset="utf-8">
<meta http-equiv="Content-Security-Policy" content="${policy}">
<title>${texts.title}</title>
<link rel="icon" href="data:image/svg+xml,${encodeURIComponent(logo)}">
<style>${look('tokens.css')}${look('base.css')}${style}</style>
</head>
<body>
<header>Valdren Harbel</header>
<main>
${logo}
<h1>${texts.title}</h1>
<p>${unavailable ? texts.unavailable : texts.ready}</p>
<p class="version">${texts.version} ${escapeHtml(version)}${target}</p>
<form>
${buttons}
</form>
</main>
<footer>${texts.note}</footer>
</body>
</html>`;
}

const style = `
body { display: flex; flex-direction: column; text-align: center; }
header { padding: var(--vd-space-16); font: var(--vd-type-meta); color: var(--vd-text-soft); -webkit-app-region: drag; }
main { flex: 1; display: flex; flex-direction: column; align-items: center; justify-content: center;
  gap: var(--vd-space-12); padding: 0 var(--vd-space-32); }
h1 { margin: var(--vd-space-12) 0 0; font: var(--vd-type-page); }
p { margin: 0; }
.version { color: var(--vd-text-soft); font: var(--vd-type-meta); user-select: text; }
form { display: flex; flex-direction: column; gap: var(--vd-space-12); min-width: 240px; margin-top: var(--vd-space-24); }
button { padding: var(--vd-space-8) var(--vd-space-16); border: 0; border-radius: var(--vd-radius-8);
  background: var(--vd-fill); }
button:hover { background: var(--vd-press); }
button.main { color: var(--vd-on-accent); background: var(--vd-accent); }
button.main:hover { background: var(--vd-accent-hover); }
button:focus-visible { outline: 2px solid var(--vd-focus); outline-offset: 2px; }
footer { padding: var(--vd-space-24); color: var(--vd-text-soft); font: var(--vd-type-note); }
`;
