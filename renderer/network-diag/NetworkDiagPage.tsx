import { useEffect, useRef, useState } from 'react';
import '../../bridge/page/globals';
import { channels } from '../../bridge/channels';
import type {
  ConnectivityProgress,
  ConnectivityReport,
  DownloadTestProgress,
  DownloadTestReport,
  NetDiagKind,
  NetDiagRun,
  UploadTestProgress,
  UploadTestReport,
  UploadTestRequest,
} from '../../common/netDiag';
import { messageOf } from '../foundation/errors';
import { Button, TabStrip, Tooltip } from '../kit';
import { ConnectivityTab } from './ConnectivityTab';
import { DownloadTab } from './DownloadTab';
import { StartButton } from './panels';
import { type Share, ShareDialog } from './ShareDialog';
import { UploadTab } from './UploadTab';
import { useDiagnosis } from './useDiagnosis';
import { useLog } from './useLog';
import { usePlan } from './usePlan';
import { useSteps } from './useSteps';
import './NetworkDiagPage.css';

const { netdiag } = channels;

const tabs: { key: NetDiagKind; label: string }[] = [
  { key: 'connectivity', label: '连通性诊断' },
  { key: 'upload', label: '上传速度诊断' },
  { key: 'download', label: '下载速度诊断' },
];

const { ipc } = vdBridge;
const needs = {
  connectivity: {
    kind: 'connectivity',
    follow: (tell: (progress: ConnectivityProgress) => void) => ipc.on(netdiag.connectivityProgress, tell),
    start: () => ipc.invoke(netdiag.runConnectivity),
    resultsIn: ({ results }: ConnectivityReport) => results,
  },
  upload: {
    kind: 'upload',
    follow: (tell: (progress: UploadTestProgress) => void) => ipc.on(netdiag.uploadProgress, tell),
    start: (options: UploadTestRequest) => ipc.invoke(netdiag.runUpload, options),
    resultsIn: ({ cases }: UploadTestReport) => cases,
  },
  download: {
    kind: 'download',
    follow: (tell: (progress: DownloadTestProgress) => void) => ipc.on(netdiag.downloadProgress, tell),
    start: () => ipc.invoke(netdiag.runDownload),
    resultsIn: ({ cases }: DownloadTestReport) => cases,
  },
} as const;

export function NetworkDiagPage() {
  const [tab, setTab] = useState<NetDiagKind>('connectivity');
  const [share, setShare] = useState<Share>({ state: 'idle' });
  const log = useLog();
  const plan = usePlan(netdiag.plan);
  const uploadPlan = usePlan(netdiag.uploadPlan);
  const downloadPlan = usePlan(netdiag.downloadPlan);
  const connectivity = useDiagnosis(needs.connectivity);
  const upload = useDiagnosis(needs.upload);
  const download = useDiagnosis(needs.download);
  /** In the last upload test, or the next. */
  const [includeFolder, setIncludeFolder] = useState(false);
  const startUpload = (options: UploadTestRequest) => {
    setIncludeFolder(options.includeFolder);
    return upload.start(options);
  };
  const all = useSteps([
    { kind: 'connectivity', name: '连通性诊断', start: connectivity.start },
    {
      kind: 'upload',
      name: '上传测速',
      start: () => startUpload({ includeFolder: false }),
      stop: () => ipc.invoke(netdiag.cancelUpload),
    },
    {
      kind: 'download',
      name: '下载测速',
      start: download.start,
      stop: () => ipc.invoke(netdiag.cancelDownload),
    },
  ]);

  const diagnoses = { connectivity, upload, download };
  const join = useRef(({ kind, includeFolder }: NetDiagRun) => {
    setTab(kind);
    void (kind === 'upload' ? startUpload({ includeFolder }) : diagnoses[kind].start());
  });
  // One that a closed window has begun goes on.
  useEffect(() => {
    ipc.invoke(netdiag.running).then(
      run => run && join.current(run),
      () => {},
    );
  }, []);
  const running = tabs.find(({ key }) => diagnoses[key].isRunning)?.key;
  const reports = {
    connectivity: connectivity.latestReport,
    upload: upload.latestReport,
    download: download.latestReport,
  };
  const hasReport = Object.values(reports).some(Boolean);
  const isSharing = share.state === 'busy';
  const shareReports = async () => {
    setShare({ state: 'busy' });
    try {
      setShare({ state: 'done', result: await ipc.invoke(netdiag.shareReport, reports) });
    } catch (error) {
      setShare({ state: 'error', message: messageOf(error) || '请重试' });
    }
  };
  const panes = {
    connectivity: <ConnectivityTab diagnosis={connectivity} plan={plan} {...paneOf('connectivity')} />,
    upload: (
      <UploadTab
        diagnosis={upload}
        plan={uploadPlan}
        includeFolder={includeFolder}
        onIncludeFolder={setIncludeFolder}
        {...paneOf('upload')}
      />
    ),
    download: <DownloadTab diagnosis={download} plan={downloadPlan} {...paneOf('download')} />,
  };
  function paneOf(kind: NetDiagKind) {
    return { log: log[kind], isShown: kind === tab, isOtherRunning: Boolean(running) && running !== kind };
  }

  return (
    <div className="diag">
      <header className="diag__head">
        <h1>网络诊断</h1>
        <TabStrip items={tabs} activeKey={tab} label="网络诊断" onChange={setTab} />
        <div className="diag__actions">
          {all.stage ? (
            <>
              <span role="status">一键诊断中 {all.stage}</span>
              <Button disabled={all.isStopping} onClick={all.stop}>
                {all.isStopping ? '正在停止…' : '停止'}
              </Button>
            </>
          ) : (
            <StartButton
              theme="primary"
              isOtherRunning={Boolean(running)}
              onClick={() => void all.start(setTab)}
            >
              一键诊断
            </StartButton>
          )}
          <Tooltip text={hasReport ? '生成网页报告并创建带提取码的分享链接' : '先完成任意一项诊断'}>
            <Button disabled={!hasReport || isSharing} onClick={() => void shareReports()}>
              {isSharing ? '分享中…' : '分享结果'}
            </Button>
          </Tooltip>
        </div>
      </header>
      {tabs.map(({ key, label }) => (
        <main key={key} className="diag__pane" aria-label={label} hidden={key !== tab}>
          {panes[key]}
        </main>
      ))}
      <ShareDialog share={share} onClose={() => setShare({ state: 'idle' })} />
    </div>
  );
}
