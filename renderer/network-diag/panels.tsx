import { type ComponentProps, type ReactNode, useEffect, useRef, useState } from 'react';
import type { DiagConclusion, NetDiagHistoryEntry } from '../../common/netDiag';
import { Button, joinClasses, NoticeBar, ProgressBar, Tooltip } from '../kit';
import { checkStates, formatDateAndTime, formatLineSpeed, formatRate, formatTime } from './texts';
import type { LogLine } from './useLog';

interface PanelProps {
  title: string;
  /** Beside the title. */
  aside?: ReactNode;
  children: ReactNode;
}

export const Panel = ({ title, aside, children }: PanelProps) => (
  <section className="diag-panel">
    <header className="diag-panel__head">
      <h2>{title}</h2>
      {aside && <span className="diag-soft">{aside}</span>}
    </header>
    {children}
  </section>
);

interface StartPanelProps {
  title: string;
  description: string;
  progress?: number;
  failure?: string;
  children: ReactNode;
}

/** What a diagnosis does, with the way to begin it and how far it is. */
export const StartPanel = ({ title, description, progress, failure, children }: StartPanelProps) => (
  <Panel title={title}>
    <p className="diag-soft">{description}</p>
    {children}
    {progress !== undefined && <ProgressBar className="diag-progress" value={progress} label={title} />}
    {failure && <NoticeBar isNews theme="danger" text={failure} />}
  </Panel>
);

/** Two diagnoses at once would each measure the other one. */
export const StartButton = ({
  isOtherRunning,
  disabled,
  ...button
}: ComponentProps<typeof Button> & { isOtherRunning: boolean }) => (
  <Tooltip text={isOtherRunning ? '另一项诊断正在进行' : undefined}>
    <Button {...button} disabled={isOtherRunning || disabled} />
  </Tooltip>
);

/** What has run so far is shown, and what the test has made is removed first. */
export function StopButton({ stop }: { stop: () => Promise<void> }) {
  const [isStopping, setStopping] = useState(false);
  return (
    <Button
      disabled={isStopping}
      onClick={() => {
        setStopping(true);
        stop().catch(() => setStopping(false));
      }}
    >
      {isStopping ? '正在停止并清理…' : '停止测速'}
    </Button>
  );
}

export const StateMark = ({ state }: { state: keyof typeof checkStates }) => (
  <span className={`diag-mark diag-mark--${state}`} aria-hidden>
    {checkStates[state].mark}
  </span>
);

interface VerdictProps {
  conclusion: DiagConclusion;
  title: string;
  aside: string;
  /** More about it, in lines of their own. */
  children?: ReactNode;
}

export const Verdict = ({ conclusion, title, aside, children }: VerdictProps) => (
  <section className={`diag-panel diag-verdict diag-verdict--${conclusion.state}`} role="status">
    <header className="diag-panel__head">
      <StateMark state={conclusion.state} />
      <h2>{title}</h2>
      <span className="diag-soft">{aside}</span>
    </header>
    <p>{conclusion.text}</p>
    {children}
  </section>
);

export interface SpeedBar {
  label: string;
  bps: number | null;
  basis: string;
  look?: 'lighter' | 'outside';
}

export function SpeedBars({ bars, children }: { bars: SpeedBar[]; children?: ReactNode }) {
  const largest = Math.max(1, ...bars.map(({ bps }) => bps ?? 0));
  return (
    <Panel title="速度对比">
      <ul className="diag-bars">
        {bars.map(({ label, bps, basis, look }) => (
          <li key={label}>
            <span className="diag-bars__label">{label}</span>
            <span className="diag-bars__rate">{formatRate(bps)}</span>
            <span className="diag-soft diag-bars__line">{formatLineSpeed(bps)}</span>
            <span
              className={joinClasses('diag-bars__bar', look && `diag-bars__bar--${look}`)}
              style={{ width: `${((bps ?? 0) / largest) * 100}%` }}
            />
            <span className="diag-soft diag-bars__basis">{basis}</span>
          </li>
        ))}
      </ul>
      {children}
    </Panel>
  );
}

export const Facts = ({ facts }: { facts: { name: string; value?: ReactNode; note?: string }[] }) => (
  <dl className="diag-facts">
    {facts
      .filter(({ value }) => value !== undefined)
      .map(({ name, value, note }) => (
        <div key={name}>
          <dt>{name}</dt>
          <dd>
            {value}
            {note && <span className="diag-facts__note">{note}</span>}
          </dd>
        </div>
      ))}
  </dl>
);

export function LogPanel({ lines, isShown }: { lines: LogLine[]; isShown: boolean }) {
  const list = useRef<HTMLOListElement>(null);
  useEffect(() => {
    if (isShown) list.current?.scrollTo(0, list.current.scrollHeight);
  }, [lines, isShown]);
  return (
    <Panel title="运行日志">
      {lines.length ? (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: keys scroll it
        <ol ref={list} className="diag-log" aria-label="运行日志" tabIndex={0}>
          {lines.map(({ number, ts, level, text }) => (
            <li key={number} className={`diag-log__line--${level}`}>
              <time>{formatTime(ts)}</time> {text}
            </li>
          ))}
        </ol>
      ) : (
        <p className="diag-soft">尚未执行</p>
      )}
    </Panel>
  );
}

export const HistoryPanel = ({ entries }: { entries: NetDiagHistoryEntry[] }) => (
  <Panel title="历史记录（最近 5 条）">
    {entries.length ? (
      <ul className="diag-history">
        {entries.map(({ id, startedAt, summary }) => (
          <li key={id}>
            <time className="diag-soft">{formatDateAndTime(startedAt)}</time> {summary}
          </li>
        ))}
      </ul>
    ) : (
      <p className="diag-soft">暂无记录</p>
    )}
  </Panel>
);
