import { telemetryEvents } from '../../common/telemetry/events';
import { hostEvents } from '../../common/telemetry/hostEvents';
import { pageRecords } from '../../common/telemetry/pageRecords';
import { usageEvents } from '../../common/telemetry/usageEvents';
import type { Cloud } from '../Cloud';
import type { CloudRequest } from '../CloudRequest';
import { isFromThisMachine } from '../isFromThisMachine';
import { html, json, type Route, refuse } from '../route';
import { isEnglish } from '../web/signInTexts';

const english = {
  客户端报告: 'Client Reports',
  筛选: 'Filter',
  时间: 'Time',
  来源: 'Source',
  名称: 'Name',
  账号: 'Account',
  结果: 'Result',
  错误: 'Error',
  '还没有报告。客户端运行后，报告会自动出现在这里。':
    'There are no reports yet. They appear here by themselves while a client runs.',
  没有符合筛选条件的报告: 'No report matches the filter',
  '无法连接本机云。': 'The local cloud does not answer.',
  各来源: 'Sources',
  各名称: 'Names',
  请求数: 'Requests',
  字节: 'Bytes',
  次数: 'Times',
  尚未出现的事件: 'Events That Never Came',
};

const known = {
  telemetry: Object.keys(telemetryEvents),
  page: pageRecords,
  host: hostEvents,
  usage: usageEvents,
};

const policy =
  "default-src 'none'; style-src 'self'; script-src 'self'; connect-src 'self'; base-uri 'none'; form-action 'none'; frame-ancestors 'none'";

const shown = 500;

/** Where a person reads what clients have told. Texts in it come from anybody who can reach a collector. */
export const reportsPageRoutes = ({ reports }: Cloud, host: string): Route[] => {
  const page = (path: string, run: Route['run']): Route => ({
    host,
    method: 'GET',
    path,
    run: request => (isFromThisMachine(request) ? run(request) : refuse(404, 'Not found')),
  });
  return [
    page('/reports', pageOf),
    {
      ...page('/reports/rows', ({ query }) => {
        const names = reports.countsOfNames();
        const came = new Set(names.map(({ name }) => name));
        return json({
          rows: reports.list({ text: query.get('text') ?? undefined, most: shown }),
          names,
          sources: reports.countsOfSources(),
          missing: Object.entries(known).flatMap(([source, list]) =>
            list.filter(name => !came.has(name)).map(name => ({ source, name })),
          ),
        });
      }),
      // No other site may have them loaded.
      isAction: true,
    },
  ];
};

function pageOf(request: CloudRequest) {
  const isForEnglish = isEnglish(request);
  const say = (text: keyof typeof english) => (isForEnglish ? english[text] : text);
  const heads = (...texts: (keyof typeof english)[]) =>
    `<thead><tr>${texts.map(text => `<th scope="col">${say(text)}</th>`).join('')}</tr></thead><tbody></tbody>`;
  return html(
    `<!doctype html>
<html lang="${isForEnglish ? 'en' : 'zh-CN'}">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${say('客户端报告')}</title>
<link rel="stylesheet" href="/look/tokens.css">
<link rel="stylesheet" href="/pages/reports.css">
<script type="module" src="/pages/reports.js"></script>
<header><h1>${say('客户端报告')}</h1><input type="search" aria-label="${say('筛选')}" placeholder="${say('筛选')}"></header>
<main>
<div class="line head"><span>${say('时间')}</span><span>${say('来源')}</span><span>${say('名称')}</span><span>${say('账号')}</span><span>${say('结果')}</span><span>${say('错误')}</span></div>
<div id="rows"></div>
<p id="none" hidden>${say('还没有报告。客户端运行后，报告会自动出现在这里。')}</p>
<p id="unmatched" hidden>${say('没有符合筛选条件的报告')}</p>
<p id="away" role="alert" hidden>${say('无法连接本机云。')}</p>
</main>
<aside>
<h2>${say('各来源')}</h2><table id="sources">${heads('来源', '请求数', '字节')}</table>
<h2>${say('各名称')}</h2><table id="names">${heads('来源', '名称', '次数')}</table>
<h2>${say('尚未出现的事件')}</h2><table id="missing">${heads('来源', '名称')}</table>
</aside>
</html>`,
    { 'content-security-policy': policy, 'referrer-policy': 'no-referrer', 'x-frame-options': 'DENY' },
  );
}
