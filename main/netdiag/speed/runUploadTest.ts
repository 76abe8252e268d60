import { mkdir } from 'node:fs/promises';
import path from 'node:path';
import {
  type CleanupResult,
  formatDiagSize,
  tierNames,
  type UploadCaseId,
  type UploadCaseResult,
  type UploadTestAccount,
  type UploadTestCase,
  type UploadTestProgress,
  type UploadTestReport,
  uploadTestCases,
} from '../../../common/netDiag';
import { harbelOrdiskClient as drive } from '../../../common/wire/harbelOrdiskClient';
import { type CloudDir, mainDirOf, type UploadGrant, type Webapp } from '../cloud';
import { explainError } from '../explainError';
import { scratchFiles } from '../scratch';
import { tierOfUserInfo, uploadChannelCount, vipEndTimeOf } from '../tiers';
import { cloudSpaceShortage } from './cloudSpaceShortage';
import { compareUpload } from './compareUpload';
import { levelOf } from './levelOf';
import { fileConcurrency, runFileBatch } from './runFileBatch';
import { numbered, runFolder } from './runFolder';
import { runLargeFile } from './runLargeFile';
import { runOutsideUpload } from './runOutsideUpload';
import type { SpeedTestNeeds } from './SpeedTestNeeds';
import { TestDir } from './TestDir';
import type { CaseOutcome, DriveCaseRun, UploadCaseRun } from './UploadCaseRun';

const neededOnDisk = 1.5 * 2 ** 30;
const notSignedIn = '未登录Harbel账号';

interface UploadTestNeeds extends SpeedTestNeeds {
  includeFolder: boolean;
  onProgress(progress: UploadTestProgress): void;
}

const driveCases: Record<Exclude<UploadCaseId, 'tp-up'>, (run: DriveCaseRun) => Promise<CaseOutcome>> = {
  'up-large': runLargeFile,
  'up-medium': run => runEqualFiles(run, 'medium'),
  'up-small': run => runEqualFiles(run, 'small'),
  'up-folder': runFolder,
};

/** Never fails: what went wrong stands in the report. What it has made is removed, here and in the cloud. */
export const runUploadTest = (needs: UploadTestNeeds): Promise<UploadTestReport> =>
  new UploadTest(needs).run();

class UploadTest {
  private readonly startedAt = Date.now();
  private readonly cases: readonly UploadTestCase[];
  private readonly account: UploadTestAccount;
  private mainDir: CloudDir | undefined;
  private testDir: TestDir | undefined;
  private scratch = '';

  constructor(private readonly needs: UploadTestNeeds) {
    const { webapp, fallbackTier, includeFolder } = needs;
    this.cases = uploadTestCases.filter(({ id }) => includeFolder || id !== 'up-folder');
    this.account = {
      loggedIn: webapp !== null,
      tier: fallbackTier,
      vipEndTime: 0,
      totalSpace: 0,
      usedSpace: 0,
      highSpeedFlow: null,
      channelCount: uploadChannelCount(fallbackTier),
      fileConcurrency,
      nativePoolSize: 0,
      activeUserTasks: 0,
    };
  }

  async run(): Promise<UploadTestReport> {
    const { log, signal } = this.needs;
    const hindrance = await this.prepare();
    const cases: UploadCaseResult[] = [];
    for (const [index, test] of this.cases.entries()) cases.push(await this.runCase(test, index, hindrance));
    const cleanup = await this.cleanUp();
    const comparison = compareUpload(cases, this.account);
    const { state, text } = comparison.conclusion;
    log(levelOf(state), `结论：${text}`);
    return {
      account: { ...this.account },
      cases,
      comparison,
      cleanup,
      cancelled: signal.aborted,
      totalBytes: cases.reduce((sum, { bytes }) => sum + bytes, 0),
      startedAt: this.startedAt,
      finishedAt: Date.now(),
    };
  }

  /** Answers why nothing can be uploaded, if so. */
  private async prepare(): Promise<string | undefined> {
    const { webapp, engine } = this.needs;
    if (!webapp) return notSignedIn;
    if (engine.unavailableReason) return engine.unavailableReason;
    try {
      await this.readAccount(webapp);
    } catch (error) {
      return `获取账号信息失败：${explainError(error)}`;
    }
    if (!this.mainDir) return '未获取到云端目录';
    return this.makePlaces(webapp, this.mainDir);
  }

  private async readAccount(webapp: Webapp): Promise<void> {
    const { engine, log } = this.needs;
    const info = await webapp(drive.DiskUserInfoGet, {
      is_get_high_speed_flow_info: true,
      is_get_harbel_flag: true,
    });
    const { total_space = 0, used_space = 0, high_speed_flow_info: flow } = info;
    const tier = tierOfUserInfo(info);
    const total = flow?.total_flow_size ?? 0;
    Object.assign(this.account, {
      tier,
      vipEndTime: vipEndTimeOf(info, tier),
      totalSpace: total_space,
      usedSpace: used_space,
      highSpeedFlow: total > 0 ? { total, used: flow?.used_flow_size ?? 0 } : null,
      channelCount: uploadChannelCount(tier),
      nativePoolSize: engine.poolSize,
      activeUserTasks: engine.activeTasks,
    } satisfies Partial<UploadTestAccount>);
    this.mainDir = mainDirOf(info);
    const free = formatDiagSize(Math.max(0, total_space - used_space));
    log('info', `当前账号：${tierNames[tier]}，云端剩余 ${free}`);
    const { activeUserTasks } = this.account;
    if (activeUserTasks) {
      log('warn', `当前有 ${activeUserTasks} 个上传任务在进行，会与测速争抢带宽，结果可能偏低`);
    }
  }

  private async makePlaces(webapp: Webapp, mainDir: CloudDir): Promise<string | undefined> {
    const { signal, log, traces } = this.needs;
    const testDir = TestDir.plan({ webapp, traces }, mainDir, '上传测速', this.startedAt);
    this.testDir = testDir;
    try {
      this.scratch = await testDir.makeScratch();
    } catch (error) {
      return `创建本地临时目录失败：${explainError(error)}`;
    }
    const free = await scratchFiles.freeBytes(this.scratch);
    if (free !== undefined && free < neededOnDisk) {
      return `本地磁盘剩余空间不足（需要约 ${formatDiagSize(neededOnDisk)}，剩余 ${formatDiagSize(free)}）`;
    }
    if (signal.aborted) return undefined;
    try {
      const { name } = await testDir.make();
      this.account.testDirName = name;
      log('info', `云端测试目录：${name}（测试结束自动删除并从回收站彻底删除）`);
      return undefined;
    } catch (error) {
      return `创建云端测试目录失败：${explainError(error)}`;
    }
  }

  private async runCase(
    test: UploadTestCase,
    index: number,
    hindrance: string | undefined,
  ): Promise<UploadCaseResult> {
    const { needs, account, cases } = this;
    const tell = (result: UploadCaseResult, withAccount = false) =>
      needs.onProgress({
        index,
        total: cases.length,
        result,
        ...(withAccount && { account: { ...account } }),
      });
    const end = (outcome: CaseOutcome, level = levelOf(outcome.state)) => {
      const result = resultOf(test, outcome);
      tell(result, true);
      needs.log(level, `[${test.label}] ${result.message}`);
      return result;
    };

    if (needs.signal.aborted) return end({ state: 'cancelled', message: '已停止' });
    const isOutside = test.id === 'tp-up';
    if (!isOutside && hindrance) {
      return end({ state: hindrance === notSignedIn ? 'skip' : 'fail', message: hindrance }, 'warn');
    }
    const free = account.totalSpace > 0 ? account.totalSpace - account.usedSpace : undefined;
    const shortage = isOutside ? undefined : cloudSpaceShortage(free, test.totalBytes);
    if (shortage) return end({ state: 'skip', message: shortage });

    const { hostname: host } = new URL(needs.config.netdiag.speedTest);
    const first = isOutside ? { message: '测速中…', host } : { message: '准备中…' };
    const running = resultOf(test, { state: 'running', ...first });
    tell(running, true);
    needs.log('info', `[${test.label}] 开始`);
    const run = {
      test,
      needs,
      tell: (changes: Partial<UploadCaseResult>) => tell({ ...running, ...changes }),
    };
    return isOutside ? end({ host, ...(await runOutsideUpload(run)) }) : this.runDriveCase(run, end);
  }

  /** What came out is told before its files are cleared away: without a network that takes long. */
  private async runDriveCase(
    run: UploadCaseRun,
    end: (outcome: CaseOutcome) => UploadCaseResult,
  ): Promise<UploadCaseResult> {
    const { engine, signal } = this.needs;
    const { test } = run;
    const webapp = this.needs.webapp!;
    const testDir = this.testDir!;
    const scratch = path.join(this.scratch, test.id);
    let dir: CloudDir | undefined;
    try {
      await mkdir(scratch);
      dir = await testDir.makePart(test.id);
      signal.throwIfAborted();
      const outcome = await driveCases[test.id as keyof typeof driveCases]({
        ...run,
        dir,
        scratch,
        sending: { webapp, engine, tier: this.account.tier },
        noteGrant: grant => this.noteGrant(grant),
      });
      return end(outcome);
    } catch (error) {
      if (signal.aborted) return end({ state: 'cancelled', message: '已停止' });
      return end({ state: 'fail', message: `上传失败：${explainError(error)}` });
    } finally {
      await scratchFiles.remove(scratch).catch(() => {});
      // So that the next case has room. What stays goes with the whole test folder.
      if (dir) {
        await testDir.removePart(dir).catch(error => {
          const why = `清理云端测试数据失败：${explainError(error)}（结束时会再清理一次）`;
          this.needs.log('warn', `[${test.label}] ${why}`);
        });
      }
    }
  }

  private async cleanUp(): Promise<CleanupResult> {
    const removal = await this.testDir?.remove();
    if (removal) this.needs.log(removal.ok ? 'info' : 'error', removal.message);
    return removal ?? { ok: true, message: '无需清理' };
  }

  /** What the service says with the first file holds for the test. */
  private noteGrant({ serverChannelCount, uploadSpeedKBps, remainFlowSize }: UploadGrant): void {
    const { account } = this;
    if (account.serverUploadSpeedKBps !== undefined) return;
    account.serverUploadSpeedKBps = uploadSpeedKBps;
    if (serverChannelCount) account.serverChannelCount = serverChannelCount;
    account.remainFlowSize = remainFlowSize;
    account.channelCount = uploadChannelCount(account.tier, serverChannelCount);
    const channels = serverChannelCount ? '通道按服务端下发' : '通道按会员档';
    const limit = uploadSpeedKBps > 0 ? `，限速 ${uploadSpeedKBps} KB/s` : '，不限速';
    const isKnown = remainFlowSize !== undefined && remainFlowSize >= 0;
    const flow = isKnown ? `，剩余流量 ${formatDiagSize(remainFlowSize)}` : '';
    this.needs.log('info', `服务端上传策略：${channels}${limit}${flow}`);
  }
}

function runEqualFiles(run: DriveCaseRun, kind: string): Promise<CaseOutcome> {
  const { test, dir } = run;
  const { fileCount, totalBytes } = test;
  const files = Array.from({ length: fileCount }, (_, index) => ({
    name: `${kind}_${numbered(index)}.bin`,
    size: totalBytes / fileCount,
    dir,
  }));
  return runFileBatch(run, { files, prefetch: fileCount });
}

const resultOf = (test: UploadTestCase, outcome: CaseOutcome): UploadCaseResult => ({
  ...test,
  filesDone: 0,
  filesFailed: 0,
  filesInstant: 0,
  bytes: 0,
  durationMs: 0,
  avgBps: 0,
  steadyBps: 0,
  peakBps: 0,
  samples: [],
  filesPerSec: 0,
  highSpeedRatio: null,
  ...outcome,
});
