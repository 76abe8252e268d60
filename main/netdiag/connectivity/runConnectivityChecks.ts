import {
  type CheckResult,
  type CheckState,
  type ConnectivityProgress,
  type ConnectivityReport,
  categoryNames,
  type DiagConclusion,
  type NetDiagLogEvent,
} from '../../../common/netDiag';
import type { DiagLog } from '../DiagLog';
import { explainError } from '../explainError';
import { watchForStandstill } from '../watchForStandstill';
import type { CheckContext, CheckOutcome, NetDiagCheck } from './check';
import { connectivityChecks } from './checks';
import { withTimeout } from './withTimeout';

interface RunNeeds extends Pick<CheckContext, 'config' | 'resolveProxy' | 'fetchViaSession'> {
  log: DiagLog;
  onProgress(progress: ConnectivityProgress): void;
}

const mostTries = 3;

const levelOf = (state: CheckState): NetDiagLogEvent['level'] =>
  state === 'fail' ? 'error' : state === 'warn' ? 'warn' : 'info';

/** Looks at each link between this machine and the service, one after the other. Never fails. */
export async function runConnectivityChecks(
  { log, onProgress, ...needs }: RunNeeds,
  checks = connectivityChecks,
): Promise<ConnectivityReport> {
  const { target } = needs.config.netdiag;
  const context: CheckContext = {
    ...needs,
    target: new URL(target),
    found: { systemIps: [], dnsMs: 0, proxy: null, hasGlobalV6: false, isOverridden: false, clientOk: false },
  };
  const startedAt = Date.now();
  const total = checks.length;
  log('info', `诊断目标：${target}，共 ${total} 项检测`);
  const results: CheckResult[] = [];
  for (const [index, check] of checks.entries()) {
    const { id, category, label, desc } = check;
    const info = { id, category, label, desc };
    const running: CheckResult = { ...info, state: 'running', summary: '检测中…', details: [], elapsedMs: 0 };
    onProgress({ index, total, result: running });
    const began = performance.now();
    const outcome = await outcomeOf(check, context);
    const elapsedMs = Math.round(performance.now() - began);
    const result = { ...info, details: [], ...outcome, elapsedMs };
    results.push(result);
    onProgress({ index, total, result });
    log(levelOf(result.state), `[${categoryNames[category]}] ${label}：${result.summary}`);
  }
  const failed = results.filter(({ state }) => state === 'fail');
  if (clientGetsThrough(results)) {
    for (const result of failed) result.state = 'warn';
  } else if (failed.length && !failed.includes(results[0]!)) {
    // A cable that was pulled meanwhile is the reason of all that has failed since.
    const now = await outcomeOf(checks[0]!, context);
    if (now.state === 'fail') Object.assign(results[0]!, { details: [] }, now);
  }
  const conclusion = concludeConnectivity(results);
  log(levelOf(conclusion.state), `结论：${conclusion.text}`);
  return { target, results, conclusion, startedAt, finishedAt: Date.now() };
}

/** Amid a standstill of this machine every answer seems late or lost: then the check is made again. */
async function outcomeOf(check: NetDiagCheck, context: CheckContext): Promise<CheckOutcome> {
  for (let tries = 1; ; tries++) {
    const hasStoodStill = watchForStandstill();
    const outcome = await tryCheck(check, context);
    const isDoubtful = hasStoodStill() && ['warn', 'fail'].includes(outcome.state);
    if (!isDoubtful || tries === mostTries) return outcome;
  }
}

async function tryCheck({ run, timeoutMs }: NetDiagCheck, context: CheckContext): Promise<CheckOutcome> {
  try {
    return await withTimeout(run(context), timeoutMs, '检测');
  } catch (error) {
    return {
      state: 'fail',
      summary: `检测异常：${explainError(error)}`,
      suggestion: '重新诊断一次；若仍如此，可将结果分享给客服',
    };
  }
}

/** Then nobody misses the ways that other checks have found closed. */
const clientGetsThrough = (results: CheckResult[]) =>
  ['app.client', 'app.domains'].every(own => results.some(({ id, state }) => id === own && state === 'ok'));

/** Names a failure that explains others, or else the first: checks go from the network card up to the service. */
export function concludeConnectivity(results: CheckResult[]): DiagConclusion {
  const failed = results.filter(({ state }) => state === 'fail');
  const first =
    failed.find(({ isCause }) => isCause) ??
    (failed.length ? results.find(({ isCause }) => isCause) : undefined) ??
    failed[0];
  if (first) {
    const others = failed.filter(result => result !== first).length;
    const suggestion = first.suggestion ? `。建议：${first.suggestion}` : '';
    const more = others ? `（另有 ${others} 项失败，可能由此连带）` : '';
    return { state: 'fail', text: `问题定位：${first.label}——${first.summary}${suggestion}${more}` };
  }
  const warned = results.filter(({ state }) => state === 'warn').map(({ label }) => label);
  if (warned.length) {
    return { state: 'warn', text: `网络基本可用，${warned.length} 项需关注：${warned.join('、')}` };
  }
  return { state: 'ok', text: '网络连通正常，未发现问题' };
}
