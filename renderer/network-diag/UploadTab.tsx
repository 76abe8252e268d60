import { useState } from 'react';
import '../../bridge/page/globals';
import { channels } from '../../bridge/channels';
import {
  formatDiagPercent,
  type UploadCaseResult,
  type UploadTestAccount,
  type UploadTestCase,
  type UploadTestReport,
  type UploadTestRequest,
} from '../../common/netDiag';
import { Button, Checkbox } from '../kit';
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
import {
  accountText,
  caseStates,
  formatCount,
  formatDuration,
  formatRate,
  formatSize,
  remainingMs,
  speedTitle,
} from './texts';
import type { Diagnosis } from './useDiagnosis';
import type { LogLine } from './useLog';

interface UploadTabProps {
  diagnosis: Diagnosis<UploadCaseResult, UploadTestReport, UploadTestAccount, [UploadTestRequest]>;
  plan?: UploadTestCase[];
  includeFolder: boolean;
  onIncludeFolder: (includeFolder: boolean) => void;
  log: LogLine[];
  isShown: boolean;
  isOtherRunning: boolean;
}

const description =
  '用当前账号的真实上传链路测速：本机生成随机内容的测试文件（不会命中秒传），与客户端一样计算校验、申请上传、多通道分片上传。 包含单个大文件、中等文件、小文件、文件夹（大量小文件）四类用例，结果按本机实测速度给出，并与第三方上行带宽对比。 测试数据上传到云端独立目录，每个用例结束即删除并从回收站彻底删除；本地临时文件随用随删。';

export function UploadTab(props: UploadTabProps) {
  const { diagnosis, plan = [], includeFolder, log, isShown, isOtherRunning } = props;
  const [isAsking, setAsking] = useState(false);
  const { isRunning, progress, report, failure, results } = diagnosis;
  const account = report?.account ?? diagnosis.account;
  const folder = plan.find(({ id }) => id === 'up-folder');
  const cases = plan.filter(each => includeFolder || each !== folder);
  const start = () => {
    setAsking(false);
    void diagnosis.start({ includeFolder });
  };
  return (
    <>
      <StartPanel title="上传速度诊断" description={description} progress={progress} failure={failure}>
        <Checkbox
          checked={includeFolder}
          disabled={isRunning}
          onChange={props.onIncludeFolder}
          label={
            <>
              包含文件夹测试
              {folder &&
                `（${formatCount(folder.fileCount)} 个小文件 · ${formatSize(folder.totalBytes)}，耗时较长）`}
            </>
          }
        />
        {isRunning ? (
          <RunningCase key={diagnosis.run} cases={cases} results={results} />
        ) : isAsking ? (
          <Confirmation
            cases={cases}
            includeFolder={includeFolder}
            isOtherRunning={isOtherRunning}
            onConfirm={start}
            onCancel={() => setAsking(false)}
          />
        ) : (
          <div>
            <Button disabled={!plan.length} onClick={() => setAsking(true)}>
              开始测速
            </Button>
          </div>
        )}
      </StartPanel>
      {account && <AccountPanel account={account} />}
      {report && <Result report={report} />}
      <Panel title="测试用例">
        <CaseTable
          columns={['用例', '状态', '文件', '数据量', '耗时', '平均', '稳定', '峰值', '速度曲线']}
          rows={cases}
          hintOf={({ id, desc }) => results.get(id)?.message || desc}
          cellsOf={each => caseCells(each, results.get(each.id))}
        />
      </Panel>
      {report && <Phases cases={report.cases} />}
      <LogPanel lines={log} isShown={isShown} />
      <HistoryPanel entries={diagnosis.history} />
    </>
  );
}

interface ConfirmationProps {
  cases: UploadTestCase[];
  includeFolder: boolean;
  isOtherRunning: boolean;
  onConfirm: () => void;
  onCancel: () => void;
}

function Confirmation(props: ConfirmationProps) {
  const { cases, includeFolder, isOtherRunning, onConfirm, onCancel } = props;
  const sizes = cases.map(({ totalBytes }) => totalBytes);
  const sum = formatSize(sizes.reduce((all, size) => all + size, 0));
  return (
    <div className="diag-question" role="alertdialog" aria-label="开始前请确认">
      <h3>开始前请确认</h3>
      <ul>
        <li>
          将上传约 {sum} 测试数据（同时占用云端空间最多约 {formatSize(Math.max(...sizes))}
          ，用例结束即彻底删除）
        </li>
        <li>消耗等量上行流量；普通会员会消耗极速上传流量</li>
        <li>本地临时占用不超过约 1.5 GB 磁盘</li>
        <li>
          {includeFolder
            ? '含文件夹测试，预计需要 10 ~ 60 分钟（取决于上行带宽），可随时停止'
            : '预计需要 2 ~ 5 分钟，可随时停止'}
        </li>
        <li>测速期间请避免进行其他上传，否则会互相争抢带宽</li>
      </ul>
      <div className="diag-line">
        <StartButton theme="primary" autoFocus isOtherRunning={isOtherRunning} onClick={onConfirm}>
          确认开始
        </StartButton>
        <Button variant="outline" onClick={onCancel}>
          取消
        </Button>
      </div>
    </div>
  );
}

interface RunningCaseProps {
  cases: UploadTestCase[];
  results: ReadonlyMap<string, UploadCaseResult>;
}

function RunningCase({ cases, results }: RunningCaseProps) {
  const left = remainingMs(cases, results);
  const running = [...results.values()].find(({ state }) => state === 'running');
  return (
    <div className="diag-line">
      <span>
        {running ? running.label : '准备中…'}
        {running && running.fileCount > 1 && ` · ${running.filesDone}/${running.fileCount}`}
      </span>
      {running && <strong>{formatRate(running.liveBps)}</strong>}
      {left !== undefined && <span className="diag-soft">全部完成还需约 {formatDuration(left)}</span>}
      <StopButton stop={() => vdBridge.ipc.invoke(channels.netdiag.cancelUpload)} />
    </div>
  );
}

function AccountPanel({ account }: { account: UploadTestAccount }) {
  const { serverUploadSpeedKBps: limit, remainFlowSize, highSpeedFlow, totalSpace, usedSpace } = account;
  const limitText = limit === undefined ? '-' : limit > 0 ? `${limit} KB/s` : '不限速';
  const flowText =
    remainFlowSize !== undefined && remainFlowSize >= 0 ? `，剩余上传流量 ${formatSize(remainFlowSize)}` : '';
  const isUsedUp = highSpeedFlow && highSpeedFlow.used >= highSpeedFlow.total;
  return (
    <Panel title="账号与上传策略">
      <Facts
        facts={[
          { name: '当前账号', value: accountText(account) },
          { name: '服务端限速', value: limitText + flowText },
          {
            name: '极速流量',
            value:
              highSpeedFlow === null
                ? undefined
                : `已用 ${formatSize(highSpeedFlow.used)} / ${formatSize(highSpeedFlow.total)}`,
            note: isUsedUp ? '极速上传流量已用完，上传为普通速度' : undefined,
          },
          {
            name: '云端空间',
            value:
              totalSpace > 0
                ? `剩余 ${formatSize(totalSpace - usedSpace)} / 共 ${formatSize(totalSpace)}`
                : '-',
          },
          { name: '测试目录', value: account.testDirName },
          {
            name: '注意',
            value:
              account.activeUserTasks > 0
                ? `测速开始时有 ${account.activeUserTasks} 个上传任务在进行，结果可能偏低`
                : undefined,
          },
        ]}
      />
    </Panel>
  );
}

function Result({ report }: { report: UploadTestReport }) {
  const { comparison, cleanup, cancelled, startedAt, finishedAt, totalBytes } = report;
  const { harbelBps, mediumBps, smallBps, folderBps, ratio, folderVsLarge } = comparison;
  const others = [
    { label: 'Harbel · 中等文件（本机实测）', bps: mediumBps, basis: '完整流程平均速度' },
    { label: 'Harbel · 小文件（本机实测）', bps: smallBps, basis: '完整流程平均速度' },
    {
      label: 'Harbel · 文件夹（本机实测）',
      bps: folderBps,
      basis: '含建目录、逐个校验与申请上传的平均速度',
    },
  ];
  return (
    <>
      <Verdict
        conclusion={comparison.conclusion}
        title={cancelled ? '测速已停止' : speedTitle('上传', comparison)}
        aside={`耗时 ${formatDuration(finishedAt - startedAt)} · 上传数据 ${formatSize(totalBytes)}`}
      >
        <p className={cleanup.ok ? 'diag-soft' : 'diag-failed'}>{cleanup.message}</p>
      </Verdict>
      <SpeedBars
        bars={[
          {
            label: 'Harbel · 单个大文件（本机实测）',
            bps: harbelBps,
            basis: '持续上传速度（剔除起速阶段）',
          },
          ...others.filter(({ bps }) => bps !== null).map(bar => ({ ...bar, look: 'lighter' as const })),
          {
            label: '第三方上行参考（Cloudflare · 单连接）',
            bps: comparison.bandwidthBps,
            basis: '单连接速度只用到线路的一部分，是本机上行带宽的下界',
            look: 'outside',
          },
        ]}
      >
        {ratio !== null && (
          <p className="diag-soft">
            大文件上传为第三方单连接参考的 {formatDiagPercent(ratio)}（超过 100% 说明上行带宽不低于实测值）
            {folderVsLarge !== null &&
              `；文件夹（大量小文件）为大文件速度的 ${formatDiagPercent(folderVsLarge)}`}
          </p>
        )}
      </SpeedBars>
    </>
  );
}

function caseCells({ label, desc, fileCount }: UploadTestCase, result?: UploadCaseResult) {
  const hasEnded = result && result.state !== 'running';
  return [
    <>
      {label}
      <small>{result?.host || desc}</small>
    </>,
    caseStates[result?.state ?? 'pending'],
    <>
      {fileCount > 0 ? `${result?.filesDone ?? 0}/${fileCount}` : '-'}
      {result && result.filesFailed > 0 && <small className="diag-failed">失败 {result.filesFailed}</small>}
    </>,
    result && result.bytes > 0 ? formatSize(result.bytes) : '-',
    hasEnded ? formatDuration(result.durationMs) : '-',
    ...ratesOf(result),
  ];
}

function Phases({ cases }: { cases: UploadCaseResult[] }) {
  const measured = cases.filter(({ state, phases }) => state === 'ok' && phases);
  if (!measured.some(({ fileCount }) => fileCount > 1)) return null;
  return (
    <Panel title="单文件耗时分解（平均每个文件）">
      <CaseTable
        columns={['用例', '计算校验', '申请上传', '传输与提交', '每秒完成文件', '建目录', '极速状态']}
        rows={measured}
        cellsOf={({ label, phases, fileCount, filesPerSec, dirCount = 0, mkdirMs, highSpeedRatio }) => [
          label,
          `${phases!.shaMs} ms`,
          `${phases!.applyMs} ms`,
          `${phases!.transferMs} ms`,
          fileCount > 1 ? filesPerSec.toFixed(1) : '-',
          mkdirMs === undefined ? '-' : `${dirCount} 个目录 ${formatDuration(mkdirMs)}`,
          highSpeedRatio === null ? '-' : formatDiagPercent(highSpeedRatio),
        ]}
      />
    </Panel>
  );
}
