import { useState } from 'react';
import {
  type CheckCategory,
  type CheckResult,
  type ConnectivityReport,
  categoryNames,
  type NetDiagCheckInfo,
  type NetDiagPlan,
} from '../../common/netDiag';
import { KitIcon } from '../kit';
import { Facts, HistoryPanel, LogPanel, Panel, StartButton, StartPanel, StateMark, Verdict } from './panels';
import { checkStates, formatSeconds } from './texts';
import type { Diagnosis } from './useDiagnosis';
import type { LogLine } from './useLog';

interface ConnectivityTabProps {
  diagnosis: Diagnosis<CheckResult, ConnectivityReport>;
  plan?: NetDiagPlan;
  log: LogLine[];
  isShown: boolean;
  isOtherRunning: boolean;
}

const titles = { ok: '网络正常', warn: '网络基本可用', fail: '发现网络问题' };

export function ConnectivityTab(props: ConnectivityTabProps) {
  const { diagnosis, plan, log, isShown, isOtherRunning } = props;
  const { isRunning, progress, report, failure, results } = diagnosis;
  const checks = plan?.checks ?? [];
  return (
    <>
      <StartPanel
        title="连通性诊断"
        description={`自底向上逐层检测：本机网络 → 代理 → 域名解析 → 传输与安全 → 应用服务 → 路由，共 ${checks.length || '-'} 项，约需 1 分钟。`}
        progress={progress}
        failure={failure}
      >
        <div className="diag-line">
          <Facts facts={[{ name: '诊断目标', value: plan?.target ?? vdBuild.siteAddress }]} />
          <StartButton
            isOtherRunning={isOtherRunning}
            disabled={isRunning || !checks.length}
            onClick={() => void diagnosis.start()}
          >
            {isRunning ? `诊断中 ${Math.round((progress ?? 0) * 100)}%` : '开始诊断'}
          </StartButton>
        </div>
      </StartPanel>
      {report && (
        <Verdict
          conclusion={report.conclusion}
          title={titles[report.conclusion.state]}
          aside={`${report.target} · 耗时 ${formatSeconds(report)}`}
        />
      )}
      <Checks key={diagnosis.run} checks={checks} results={results} />
      <LogPanel lines={log} isShown={isShown} />
      <HistoryPanel entries={diagnosis.history} />
    </>
  );
}

interface ChecksProps {
  checks: NetDiagCheckInfo[];
  results: ReadonlyMap<string, CheckResult>;
}

function Checks({ checks, results }: ChecksProps) {
  /** The categories that the user has opened or closed. At first only those with a fault are open. */
  const [turned, setTurned] = useState<ReadonlySet<string>>(new Set());
  const turn = (id: string) =>
    setTurned(turned.has(id) ? new Set([...turned].filter(each => each !== id)) : new Set([...turned, id]));
  return (Object.keys(categoryNames) as CheckCategory[]).map(category => {
    const own = checks.filter(check => check.category === category);
    if (!own.length) return null;
    return (
      <Panel key={category} title={categoryNames[category]}>
        <ul className="diag-checks">
          {own.map(check => {
            const result = results.get(check.id);
            const comesOpen = result?.state === 'fail' || result?.state === 'warn';
            return (
              <Check
                key={check.id}
                check={check}
                result={result}
                isOpen={comesOpen !== turned.has(check.id)}
                onTurn={() => turn(check.id)}
              />
            );
          })}
        </ul>
      </Panel>
    );
  });
}

interface CheckProps {
  check: NetDiagCheckInfo;
  result?: CheckResult;
  isOpen: boolean;
  onTurn: () => void;
}

function Check({ check, result, isOpen, onTurn }: CheckProps) {
  const { state, details = [], suggestion, elapsedMs } = result ?? { state: 'pending' as const };
  const isFinal = state !== 'pending' && state !== 'running';
  const hasMore = details.length > 0 || Boolean(suggestion);
  const row = (
    <>
      <StateMark state={state} />
      <span className="diag-check__label">{check.label}</span>
      <span className="diag-check__summary">{result?.summary || check.desc}</span>
      <span className={`diag-check__state diag-mark--${state}`}>{checkStates[state].word}</span>
      <span className="diag-soft diag-check__time">{isFinal && `${elapsedMs} ms`}</span>
      <span className="diag-check__more">
        {hasMore && <KitIcon id={isOpen ? 'chevron-down' : 'chevron-right'} size={16} />}
      </span>
    </>
  );
  if (!hasMore) return <li className="diag-check">{row}</li>;
  return (
    <li>
      <button type="button" className="diag-check" aria-expanded={isOpen} onClick={onTurn}>
        {row}
      </button>
      {isOpen && (
        <div className="diag-check__details">
          {details.length > 0 && <pre>{details.join('\n')}</pre>}
          {suggestion && <p>建议：{suggestion}</p>}
        </div>
      )}
    </li>
  );
}
