import { useCallback, useEffect, useState } from 'react';
import '../../bridge/page/globals';
import { channels } from '../../bridge/channels';
import type { NetDiagHistoryEntry, NetDiagKind } from '../../common/netDiag';
import { messageOf } from '../foundation/errors';

interface Progress<Result, Account> {
  index: number;
  total: number;
  result?: Result;
  account?: Account;
}

interface DiagnosisNeeds<Result, Report, Account, Options extends unknown[]> {
  kind: NetDiagKind;
  /** Tells of every item as it begins and ends. Like `start`, it must stay the same function. */
  follow: (tell: (progress: Progress<Result, Account>) => void) => () => void;
  start: (...options: Options) => Promise<Report>;
  resultsIn: (report: Report) => readonly Result[];
}

export interface Diagnosis<Result, Report, Account = never, Options extends unknown[] = []> {
  /** Of this window's runs so far. Whoever keeps something about one run starts anew with the next. */
  run: number;
  isRunning: boolean;
  /** From 0 to 1; absent before the first run. */
  progress?: number;
  /** By the item's id: those that the host has told of. */
  results: ReadonlyMap<string, Result>;
  account?: Account;
  /** Of the last run, once it has ended. */
  report?: Report;
  /** Stays until another run succeeds. */
  latestReport?: Report;
  /** Why the last run gave no report. */
  failure?: string;
  history: NetDiagHistoryEntry[];
  start(...options: Options): Promise<void>;
}

const shownHistory = 5;

/** One of the three diagnoses: what the host tells while it runs, and what came of it, whoever has started it. */
export function useDiagnosis<
  Result extends { id: string; state: string },
  Report,
  Account = never,
  Options extends unknown[] = [],
>(needs: DiagnosisNeeds<Result, Report, Account, Options>): Diagnosis<Result, Report, Account, Options> {
  const { kind, follow, start, resultsIn } = needs;
  const [run, setRun] = useState(0);
  const [isRunning, setRunning] = useState(false);
  const [progress, setProgress] = useState<number>();
  const [results, setResults] = useState<ReadonlyMap<string, Result>>(new Map());
  const [account, setAccount] = useState<Account>();
  const [latestReport, setLatestReport] = useState<Report>();
  const [failure, setFailure] = useState<string>();
  const [history, setHistory] = useState<NetDiagHistoryEntry[]>([]);

  const loadHistory = useCallback(async () => {
    const entries = await vdBridge.ipc.invoke(channels.netdiag.history).catch(() => undefined);
    if (entries) setHistory(entries.filter(entry => entry.kind === kind).slice(0, shownHistory));
  }, [kind]);

  useEffect(() => void loadHistory(), [loadHistory]);
  useEffect(
    () =>
      follow(({ index, total, result, account }) => {
        if (account) setAccount(account);
        if (!result) return;
        setResults(known => new Map(known).set(result.id, result));
        if (result.state !== 'running') setProgress((index + 1) / total);
      }),
    [follow],
  );

  return {
    run,
    isRunning,
    progress,
    results,
    account,
    report: isRunning || failure !== undefined ? undefined : latestReport,
    latestReport,
    failure,
    history,
    async start(...options) {
      setRun(before => before + 1);
      setRunning(true);
      setProgress(0);
      setResults(new Map());
      setAccount(undefined);
      setFailure(undefined);
      try {
        const report = await start(...options);
        // The end may show what was found before in another light.
        setResults(new Map(resultsIn(report).map(result => [result.id, result])));
        setLatestReport(report);
      } catch (error) {
        setFailure(messageOf(error) || '诊断没有完成，请重试');
      } finally {
        setRunning(false);
        void loadHistory();
      }
    },
  };
}
