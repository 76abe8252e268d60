import '../../bridge/page/globals';
import { channels } from '../../bridge/channels';
import {
  type CaseGroup,
  type DownloadCaseResult,
  type DownloadTestAccount,
  type DownloadTestCase,
  type DownloadTestReport,
  formatDiagPercent,
} from '../../common/netDiag';
import { Tag } from '../kit';
import { CaseTable, ratesOf } from './CaseTable';
import {
  Facts,
  HistoryPanel,
  LogPanel,
  Panel,
  SpeedBars,
  StartButton,
  StartPanel,
  StopButton,
  Verdict,
} from './panels';
import { accountText, caseStates, formatRate, formatSeconds, formatSize, speedTitle } from './texts';
import type { Diagnosis } from './useDiagnosis';
import type { LogLine } from './useLog';

interface DownloadTabProps {
  diagnosis: Diagnosis<DownloadCaseResult, DownloadTestReport, DownloadTestAccount>;
  plan?: DownloadTestCase[];
  log: LogLine[];
  isShown: boolean;
  isOtherRunning: boolean;
}

const description =
  '用当前账号的真实下载链路测速：从云端「全部文件」选取测试文件获取下载地址并实际下载；云端没有合适文件时会自动生成并上传一个测试文件，测完自动删除。 包含单连接与按客户端下载策略两类用例，并与第三方资源（国内 CDN、Cloudflare，均为单连接）对比， 判断瓶颈在本机带宽还是Harbel下载链路。每项计时约 8 秒，数据只计数、不写入本地。';
const groups: { group: CaseGroup; title: string }[] = [
  { group: 'harbel', title: 'Harbel下载服务' },
  { group: 'third-party', title: '第三方资源' },
];

export function DownloadTab(props: DownloadTabProps) {
  const { diagnosis, plan = [], log, isShown, isOtherRunning } = props;
  const { isRunning, progress, report, failure, results } = diagnosis;
  const account = report?.account ?? diagnosis.account;
  return (
    <>
      <StartPanel title="下载速度诊断" description={description} progress={progress} failure={failure}>
        <div className="diag-line">
          <StartButton
            isOtherRunning={isOtherRunning}
            disabled={isRunning || !plan.length}
            onClick={() => void diagnosis.start()}
          >
            {isRunning ? `测速中 ${Math.round((progress ?? 0) * 100)}%` : '开始测速'}
          </StartButton>
          {isRunning && (
            <>
              <span>{liveText(results, account)}</span>
              <StopButton
                key={diagnosis.run}
                stop={() => vdBridge.ipc.invoke(channels.netdiag.cancelDownload)}
              />
            </>
          )}
        </div>
      </StartPanel>
      {account && <AccountPanel account={account} />}
      {report && <Result report={report} />}
      {groups.map(({ group, title }) => {
        const cases = plan.filter(each => each.group === group);
        return cases.length > 0 && <Group key={group} title={title} cases={cases} results={results} />;
      })}
      <LogPanel lines={log} isShown={isShown} />
      <HistoryPanel entries={diagnosis.history} />
    </>
  );
}

function liveText(results: ReadonlyMap<string, DownloadCaseResult>, account?: DownloadTestAccount): string {
  const running = [...results.values()].find(({ state }) => state === 'running');
  if (running) return `${running.source} · ${running.label} ${formatRate(running.liveBps)}`;
  const preparation = account?.testFilePrep;
  if (!preparation || preparation.done || results.size) return '';
  const { uploaded, total, bps } = preparation;
  return `正在生成测试文件并上传到云端 · ${formatSize(uploaded)} / ${formatSize(total)} ${formatRate(bps)}`;
}

function AccountPanel({ account }: { account: DownloadTestAccount }) {
  const { testFile, testFilePrep, testFileGenerated, testFileNote, downloadHost } = account;
  const isPreparing = testFilePrep && !testFilePrep.done;
  return (
    <Panel title="账号与测试文件">
      <Facts
        facts={[
          { name: '当前账号', value: accountText(account) },
          {
            name: '测试文件',
            value: (
              <>
                {testFile
                  ? `${testFile.name}（${formatSize(testFile.size)}）`
                  : isPreparing
                    ? '自动生成中…'
                    : '-'}{' '}
                {testFileGenerated && <Tag text="自动生成，测试完成后删除" />}
              </>
            ),
            note: testFileNote,
          },
          { name: '下载节点', value: downloadHost },
        ]}
      />
    </Panel>
  );
}

function Result({ report }: { report: DownloadTestReport }) {
  const { comparison, cleanup, totalBytes } = report;
  const { harbelBps, bandwidthBps, ratio, harbelSingleBps, thirdPartySingleBps } = comparison;
  return (
    <>
      <Verdict
        conclusion={comparison.conclusion}
        title={speedTitle('下载', comparison)}
        aside={`耗时 ${formatSeconds(report)} · 消耗流量 ${formatSize(totalBytes)}`}
      >
        {cleanup && (
          <p className={cleanup.ok ? 'diag-soft' : 'diag-failed'}>
            {cleanup.message}；下载数据只计数、未写入本地
          </p>
        )}
      </Verdict>
      <SpeedBars
        bars={[
          { label: 'Harbel下载（本机实测）', bps: harbelBps, basis: '当前账号按客户端下载策略实测' },
          {
            label: '第三方资源最佳（单连接参考）',
            bps: bandwidthBps,
            basis: '国内 CDN / Cloudflare 单连接最佳，是本机带宽的下界',
            look: 'outside',
          },
        ]}
      >
        {ratio !== null && (
          <p className="diag-soft">
            Harbel下载为第三方单连接参考的 {formatDiagPercent(ratio)}
            {harbelSingleBps !== null &&
              thirdPartySingleBps !== null &&
              `；单连接：Harbel ${formatRate(harbelSingleBps)} / 第三方 ${formatRate(thirdPartySingleBps)}`}
          </p>
        )}
      </SpeedBars>
    </>
  );
}

interface GroupProps {
  title: string;
  cases: DownloadTestCase[];
  results: ReadonlyMap<string, DownloadCaseResult>;
}

function Group({ title, cases, results }: GroupProps) {
  const ended = cases.flatMap(({ id }) => results.get(id) ?? []).filter(({ state }) => state === 'ok');
  const best = ended.length > 0 && Math.max(...ended.map(({ steadyBps }) => steadyBps));
  return (
    <Panel title={title} aside={best !== false && `分组最佳 ${formatRate(best)}`}>
      <CaseTable
        columns={['资源 · 用例', '状态', '首包', '数据量', '平均', '稳定', '峰值', '速度曲线']}
        rows={cases}
        hintOf={({ id, desc }) => results.get(id)?.message || desc}
        cellsOf={({ id, source, label }) => {
          const result = results.get(id);
          return [
            <>
              {source} · {result?.label ?? label}
              {result?.host && <small>{result.host}</small>}
            </>,
            caseStates[result?.state ?? 'pending'],
            result?.ttfbMs == null ? '-' : `${result.ttfbMs} ms`,
            result && result.bytes > 0 ? formatSize(result.bytes) : '-',
            ...ratesOf(result),
          ];
        }}
      />
    </Panel>
  );
}
