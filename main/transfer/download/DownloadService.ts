import { mkdir } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { HostFailure } from '../../../common/hostFailure';
import type { DownloadEngine, HashThreads } from '../../../engine';
import { createMainLogger } from '../../log/logger';
import type { Monitor } from '../../monitor/Monitor';
import { engineFolder, engineIdentity } from '../engineIdentity';
import { checkResumeHead } from '../http/checkResumeHead';
import type { ProxyClient } from '../http/ProxyClient';
import { lastHttpErrorOf } from '../http/requestRecords';
import { SessionBridge } from '../http/SessionBridge';
import { type StallActivity, StallWatchdog } from '../StallWatchdog';
import { DestinationCleanups } from './DestinationCleanups';
import type { AssignedTarget, DownloadOwner, DownloadRecord } from './DownloadRecord';
import { DownloadTargets } from './DownloadTargets';
import { DownloadTasks } from './DownloadTasks';
import { DownloadVerifier } from './DownloadVerifier';
import { discardRecorded } from './discardCheckpoint';
import { httpFailureOf, placeOf } from './downloadFailure';
import { EnginePace } from './EnginePace';
import { EngineReports } from './EngineReports';
import { NativeTasks } from './NativeTasks';
import { type DownloadOrder, planDownload } from './planDownload';
import { prepareDirectory } from './prepareDirectory';
import { ReplacedOriginals } from './ReplacedOriginals';
import { SavedFileCheck } from './SavedFileCheck';
import { StallRecovery } from './StallRecovery';
import { TakenNames } from './TakenNames';
import type { DownloadTargetRecord } from './targetRecords';
import { writeEmptyFile } from './writeEmptyFile';

const log = createMainLogger('download-service');

interface DownloadServiceNeeds {
  engine: DownloadEngine;
  hashThreads: HashThreads;
  proxyClient: ProxyClient;
  monitor: Monitor;
  isOnline(): boolean;
  /** Of the client. */
  version: string;
  poolSize: number;
  /** In bytes per second; 0 for none. */
  speedLimit?: number;
}

export interface CreatedDownload extends AssignedTarget {
  fileId: string;
  downloadOverwriteIdentity?: string;
}

/** Brings cloud files to the local disk: the parts of it are joined here. */
export class DownloadService {
  private readonly tasks = new DownloadTasks();
  private readonly cleanups = new DestinationCleanups();
  private readonly targets = new DownloadTargets({
    recordsAt: targetPath => this.tasks.at(targetPath),
    cleanups: this.cleanups,
  });
  private readonly pace: EnginePace;
  private readonly bridge: SessionBridge;
  private readonly fileCheck: SavedFileCheck;
  private readonly verifier: DownloadVerifier;
  private readonly nativeTasks: NativeTasks;
  private readonly stalls: StallRecovery;
  private uin = '';
  private isDestroyed = false;

  constructor(private readonly needs: DownloadServiceNeeds) {
    const { engine, hashThreads, proxyClient, monitor, isOnline } = needs;
    const { tasks, cleanups } = this;
    const finish = tasks.finish.bind(tasks);
    const logRequests = (record: DownloadRecord, outcome: 'sdk_finish' | 'watchdog', code?: number) => {
      this.bridge.logRequests(record, outcome, code);
      return lastHttpErrorOf(record.httpDiagnostics);
    };

    this.bridge = new SessionBridge({
      engine,
      proxyClient,
      monitor,
      downloadsAt: url => tasks.speeds.filesAt(url).flatMap(fileId => tasks.get(fileId) ?? []),
      feedSpeed: (fileId, bytes) => tasks.speeds.feed(fileId, bytes),
    });
    this.fileCheck = new SavedFileCheck(hashThreads);
    const takenNames = new TakenNames({
      targets: this.targets,
      tasks,
      cleanups,
      restart: record => this.restart(record),
    });
    const originals = new ReplacedOriginals(recoveryPath => engine.removeDownloadRecovery(recoveryPath));
    this.verifier = new DownloadVerifier({
      hashThreads,
      fileCheck: this.fileCheck,
      originals,
      monitor,
      stopNativeTask: record => this.nativeTasks.stop(record),
      finish: (record, event) => void takenNames.finish(record, event),
    });
    this.stalls = new StallRecovery({
      isOnline,
      stopNativeTask: record => this.nativeTasks.stop(record).destinationReady,
      checkResumeHead: (record, signal) => checkResumeHead(proxyClient, record, signal),
      restart: record => this.restart(record),
      reportRequests: record => logRequests(record, 'watchdog'),
      httpFailureOf,
      sourceOf: placeOf,
      finish,
    });
    const reports = new EngineReports({
      tasks,
      verify: record => {
        this.bridge.noteFinish(record);
        void this.verifier.verify(record);
      },
      restart: record => this.restart(record),
      reportRequests: (record, code) => logRequests(record, 'sdk_finish', code),
    });
    this.pace = new EnginePace(engine, needs.poolSize, priority2ChannelCount =>
      this.startEngine(reports, priority2ChannelCount),
    );
    this.nativeTasks = new NativeTasks({
      engine,
      tasks,
      cleanups,
      originals,
      ready: this.pace.ready,
      verify: record => void this.verifier.verify(record),
      noteCreation: duration => this.bridge.noteCreation(duration),
    });
    this.setSpeedLimit(needs.speedLimit ?? 0);
  }

  /** How many downloads transfer at once. */
  get poolSize(): number {
    return this.pace.poolSize;
  }

  get vipSpeedUp(): boolean {
    return this.pace.vipSpeedUp;
  }

  setVipSpeedUp(on: boolean): Promise<void> {
    return this.pace.setVipSpeedUp(on);
  }

  /** Answers the size in effect. */
  async applyChannelCount(count: number): Promise<number> {
    return this.pace.applyChannelCount(count);
  }

  setContext({ uin }: { uin: string }): void {
    this.uin = uin;
  }

  get hasAccount(): boolean {
    return this.uin !== '';
  }

  /** In bytes per second; 0 for none. */
  setSpeedLimit(bytesPerSecond: number): void {
    this.bridge.setSpeedLimit(bytesPerSecond);
  }

  setProxy(proxy: Parameters<SessionBridge['setProxy']>[0]): void {
    this.bridge.setProxy(proxy);
  }

  /** Fixes the target. Throws what refuses it; whatever fails later comes as the one "fail" event. */
  createDownload(order: DownloadOrder): CreatedDownload {
    const { taskId, savePath, downloadInfo } = order;
    if (!downloadInfo.filename)
      throw new Error(
        `[download] createDownload failed: filename is empty, taskId=${taskId}, savePath=${savePath}`,
      );
    if (this.isDestroyed) throw new HostFailure('download/service-ended');
    const { fileId, uin } = this.ownerOf(taskId);
    const existing = this.tasks.get(fileId);
    const { targets, cleanups } = this;
    const plan = planDownload(order, fileId, { uin, existing, targets, cleanups });
    const { record, checkpointVersion } = plan;
    log.debug(`[download] create task:${fileId}, cookie:${downloadInfo.cookie ? '<redacted>' : '(none)'}`);
    if (existing) this.drop(existing, plan.resetCheckpoint);
    if (plan.isolateKey) record.nativeKey = this.nativeTasks.newKey(fileId);
    this.tasks.add(record);
    this.nativeTasks.create(record);
    return {
      fileId,
      filename: record.createParams.downloadInfo.filename,
      targetPath: record.targetPath,
      downloadOverwriteIdentity: record.downloadOverwriteIdentity,
      downloadCheckpointVersion: checkpointVersion,
    };
  }

  startDownload(fileId: string): void {
    const record = this.find(fileId);
    if (!record || record.paused || record.startRequested || record.stallRecovery) return;
    record.startRequested = true;
    record.watchdog = new StallWatchdog({
      onTimeout: reason => void this.stalls.recover(record, reason),
      readActivity: () => this.activityOf(record),
    });
    this.nativeTasks.start(record);
  }

  /** No event follows. Answers when the engine has let go of the files; nothing when it holds none. */
  stopDownload(fileId: string, discardPartial = false): Promise<boolean> | undefined {
    const record = this.find(fileId);
    return record && this.drop(record, discardPartial);
  }

  /** What a task that nobody goes on with has half loaded. Its name can be had at once. */
  discardLeftovers(taskId: string, target: DownloadTargetRecord): void {
    const { targetPath, size, blockSize } = target;
    // Whoever writes there has found the name free. A file of one block leaves nothing.
    if (this.tasks.at(targetPath).length || size <= blockSize) return;
    const owner = this.ownerOf(taskId);
    this.cleanups.track({ ...owner, targetPath }, undefined, () => discardRecorded(target));
  }

  /** The same for tasks of anybody, once nothing writes any more. A folder out of reach keeps only its own. */
  async discardAll(targets: readonly DownloadTargetRecord[]): Promise<void> {
    await Promise.all(this.cleanups.confirmations());
    for (const target of targets) {
      await discardRecorded(target).catch(error => log.warn('a half of a download stays:', error));
    }
  }

  /** As a stop, but the download can go on. */
  pauseDownload(fileId: string): Promise<boolean> | undefined {
    const record = this.find(fileId);
    if (!record) return undefined;
    record.paused = true;
    const { nativeStopped } = this.nativeTasks.stop(record);
    this.tasks.dropProgress(fileId);
    return nativeStopped;
  }

  /** False when there is no such download. */
  resumeDownload(fileId: string): boolean {
    const record = this.find(fileId);
    if (!record) return false;
    if (!record.stallRecovery) this.restart(record);
    return true;
  }

  /** Answers the path that the file got. */
  async writeEmptyFile(file: string, overwrite: boolean, resumePath?: string): Promise<string> {
    if (this.isDestroyed) throw new HostFailure('download/service-ended');
    const directory = prepareDirectory(path.dirname(file));
    return this.targets.withEmptyTarget(
      { directory, name: path.basename(file), allowOverwrite: overwrite, resumePath },
      target => writeEmptyFile(target, resumePath !== undefined, this.fileCheck),
    );
  }

  /** True when every file has been let go. */
  async shutdownForQuit(): Promise<boolean> {
    this.end();
    const confirmations = this.cleanups.confirmations();
    for (const record of this.tasks.all()) {
      const { destinationReady } = this.nativeTasks.stop(record);
      if (destinationReady) confirmations.push(destinationReady);
    }
    const answers = await Promise.all(confirmations);
    this.release();
    await this.needs.engine.fini();
    return answers.every(Boolean);
  }

  destroy(): void {
    this.end();
    for (const record of this.tasks.all()) this.nativeTasks.stop(record);
    this.release();
    this.needs.engine.fini().catch(error => log.warn('[download] fini failed:', error));
  }

  forceQuit(): void {
    if (process.platform !== 'darwin') this.needs.engine.forceQuit();
  }

  private async startEngine(
    reports: EngineReports,
    priority2ChannelCount: Record<1 | 2, number> | undefined,
  ): Promise<void> {
    const { engine, version } = this.needs;
    const tempPath = path.join(engineFolder(), 'tmp');
    const config = { ...engineIdentity(version), tempPath, deviceName: os.hostname(), priority2ChannelCount };
    const started = engine.init(config, reports, this.bridge);
    engine.setNetType(1);
    await mkdir(tempPath, { recursive: true }).catch(error =>
      log.error('[download] ensure tempPath failed:', error),
    );
    await started;
  }

  private ownerOf(taskId: string): DownloadOwner {
    return { fileId: JSON.stringify({ taskId }), uin: Number(this.uin) || 0 };
  }

  /** A service that ends takes no more orders. */
  private find(fileId: string): DownloadRecord | undefined {
    return this.isDestroyed ? undefined : this.tasks.get(fileId);
  }

  /** The same task on the same target, from what is there. */
  private restart(record: DownloadRecord): void {
    this.nativeTasks.stop(record);
    this.tasks.dropProgress(record.fileId);
    record.paused = false;
    record.reuseTarget = true;
    this.nativeTasks.create(record);
    this.startDownload(record.fileId);
  }

  private drop(record: DownloadRecord, discardPartial: boolean): Promise<boolean> | undefined {
    const { nativeStopped } = this.nativeTasks.stop(record, discardPartial);
    this.tasks.remove(record);
    return nativeStopped;
  }

  private activityOf({ nativeTaskId }: DownloadRecord): StallActivity | undefined {
    if (nativeTaskId === undefined) return undefined;
    const activity = this.needs.engine.getDownloadTaskActivity(nativeTaskId);
    return activity && { ...activity, allowExtendedWait: activity.constrained || this.bridge.isLimited };
  }

  private end(): void {
    this.isDestroyed = true;
    this.pace.end();
  }

  private release(): void {
    this.tasks.clear();
    this.bridge.destroy();
  }
}
