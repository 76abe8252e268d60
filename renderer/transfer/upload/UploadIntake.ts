import { channels } from '../../../bridge/channels';
import type { FolderExpansion } from '../../../common/folderExpansion';
import type { HostFailureCode } from '../../../common/hostFailure';
import type {
  RetryInheritance,
  TransferIntentFailure,
  TransferScene,
} from '../../../common/transferAttempts';
import type { TransferTaskSnapshot } from '../../../common/transferTask';
import { sha1Hex } from '../../foundation/crypto/digests';
import { createLogger } from '../../foundation/log';
import type { PlatformAdapter } from '../../foundation/platform/PlatformAdapter';
import type { TransferPerfReporter } from '../../telemetry/perfReporter';
import { TransferError, transferErrorCodeOf } from '../model/errors';
import { failedBy, failedWith, inError, type Words } from '../model/failures';
import type { UploadFailedEvent, UploadIntent, UploadTaskInput } from '../model/records';
import { newTaskId } from '../model/taskIds';
import type { Parallelism } from '../service/Parallelism';
import type { TransferCore } from '../service/TransferCore';
import type { TransferAttemptTracker } from '../tracking/TransferAttemptTracker';
import { transferActions } from '../transferSlice';
import type { EmptyFolders, IntakeWatch } from './EmptyFolders';
import { inputOf } from './inputOf';
import type { UploadContexts } from './UploadContexts';
import type { UploadReports } from './UploadReports';
import type { UploadScheduler } from './UploadScheduler';
import {
  classifyUploadScene,
  displayNameOf,
  folderOf,
  isPicture,
  joinRelative,
  leafEmptyDirs,
  uploadFileNameOf,
} from './uploadNames';
import { uploadRow } from './uploadRow';

const log = createLogger('TransferService');

interface Needs {
  platform: PlatformAdapter;
  core: TransferCore;
  contexts: UploadContexts;
  emptyFolders: EmptyFolders;
  uploadScheduler: UploadScheduler;
  parallelism: Parallelism;
  reports: UploadReports;
  tracker: TransferAttemptTracker;
  perf: TransferPerfReporter;
  /** For what is chosen now. */
  choiceTime(): number;
  onIntentFailed(failure: TransferIntentFailure): void;
}

/** As many paths go to the host at once, and as many tasks to the store. */
const chunkSize = 100;
const breath = () => new Promise(resolve => setTimeout(resolve));

/** A file on its way to a task, or why it can't become one. */
interface Item {
  path: string;
  relDir: string;
  size?: number;
  why?: Words;
  isFolderLink?: boolean;
  inheritance?: RetryInheritance;
}

/** What earlier tries leave to the new ones, by the chosen path. */
export type Inheritances = ReadonlyMap<string, RetryInheritance>;

/** Paths that were chosen, as the next run finds them after a kill. */
interface Untaken extends IntakeWatch {
  intent: UploadIntent;
  batchId: string;
  baseRelDir: string;
  /** Not all that lies below them has a task. */
  unread: string[];
  isUnchecked?: true;
}

/** One intake, from the chosen paths to the last task. */
interface Intake extends Untaken {
  trackedBatchId: string;
  scene?: TransferScene;
  inheritances: Inheritances;
  /** How many tasks the page expects. */
  expected: number;
  created: TransferTaskSnapshot[];
  /** Files that an earlier run has made tasks for. */
  known: ReadonlySet<string>;
  /** There is more than the created tasks: empty folders, or files that are known. */
  hasOthers: boolean;
}

/** Turns what a person has chosen or dropped into one task a file. */
export class UploadIntake {
  private cancelGeneration = 0;
  private pauseToken?: symbol;
  private readonly running = new Set<Untaken>();

  constructor(private readonly needs: Needs) {}

  cancelIntakes(): void {
    this.cancelGeneration++;
    this.needs.emptyFolders.forget();
  }

  pauseIntakes(): void {
    this.pauseToken = Symbol('pause');
  }

  /** Makes the empty folders, too, that a pause has held back. */
  resumeIntakes(): void {
    this.pauseToken = undefined;
    this.needs.emptyFolders.resume(this.watch());
  }

  async take(
    wanted: UploadIntent,
    baseRelDir = '',
    batchId = newTaskId(),
    inheritances: Inheritances = new Map(),
  ): Promise<TransferTaskSnapshot[]> {
    const { core, tracker, choiceTime } = this.needs;
    const [inheritance] = inheritances.values();
    const intent = { ...wanted, chosenAt: wanted.chosenAt ?? choiceTime() };
    const scene = inheritance?.scene ?? classifyUploadScene(intent, baseRelDir !== '');
    if (intent.wasSafeBox && !intent.safeToken)
      throw this.refuse('upload/box-locked', { scene: 'safebox', stage: 'safebox_token' });

    const paths = intent.filePaths?.length ? intent.filePaths : await this.pick(intent, scene);
    if (!paths.length || core.isDisposed) return [];
    const intake: Intake = {
      intent,
      batchId,
      trackedBatchId: inheritance?.batchId ?? batchId,
      scene: inheritance?.scene,
      inheritances,
      expected: paths.length,
      created: [],
      baseRelDir,
      known: this.placesIn(batchId),
      unread: paths,
      hasOthers: false,
      ...this.watch(),
    };
    core.dispatch(transferActions.batchUploadExpected(paths.length));
    tracker.ensureBatch(intake.trackedBatchId, 'upload', scene, paths.length);
    this.running.add(intake);
    try {
      while (intake.unread.length && !intake.isCanceled()) {
        await this.takeChunk(intake, intake.unread.slice(0, chunkSize));
        intake.unread = intake.unread.slice(chunkSize);
        await breath();
      }
      if (intake.created.length || intake.hasOthers)
        tracker.sealBatch(intake.trackedBatchId, intake.created.length);
      else {
        if (!inheritance?.batchId) tracker.abandonEmptyBatch(intake.trackedBatchId);
        if (!intake.isCanceled()) {
          const why = intent.imageOnly ? 'upload/no-pictures' : 'upload/empty-folder';
          throw this.refuse(why, { scene, stage: 'empty_folder' }, 'transfer/empty_folder');
        }
      }
    } finally {
      this.running.delete(intake);
      const missing = intake.expected - intake.created.length;
      if (missing > 0) core.dispatch(transferActions.batchUploadExpected(-missing));
    }
    return intake.created;
  }

  /** The files count, and the next run finds them, until they are taken or nobody wants them any more. */
  announce(
    intent: UploadIntent & { filePaths: string[] },
  ): Pick<IntakeWatch, 'isCanceled'> & { end(): void } {
    const { core } = this.needs;
    const { filePaths: unread } = intent;
    const watch = this.watch();
    const waiting = {
      intent,
      batchId: newTaskId(),
      baseRelDir: '',
      unread,
      isUnchecked: true,
      ...watch,
    } as const;
    this.running.add(waiting);
    core.dispatch(transferActions.batchUploadExpected(unread.length));
    return {
      isCanceled: watch.isCanceled,
      end: () => {
        if (this.running.delete(waiting)) core.dispatch(transferActions.batchUploadExpected(-unread.length));
      },
    };
  }

  /** Rows for the next run, so that it can look through what has no tasks yet. They aren't in the store. */
  noteUnread(): TransferTaskSnapshot[] {
    const { core, contexts } = this.needs;
    const running = [...this.running].filter(intake => !intake.isCanceled());
    return running.flatMap(({ intent: { seen, ...intent }, batchId, baseRelDir, unread, isUnchecked }) =>
      unread.map(filePath => {
        const name = uploadFileNameOf(intent, filePath, core.usesWindowsPaths());
        const row = uploadRow(intent, filePath, { id: newTaskId(), name: displayNameOf(intent, name) });
        const place = { filePath, relDir: baseRelDir, dirBatchId: batchId };
        contexts.store(row.id, {
          // Only the file that this one replaces: with those of all, a few hundred records would be megabytes.
          input: seen?.[name] ? { ...intent, seen: { [name]: seen[name] } } : intent,
          ...place,
          scanFailed: true,
          partlyRead: true,
          isUnchecked,
        });
        return row;
      }),
    );
  }

  /** Whether everything was canceled or paused since now. */
  private watch(): IntakeWatch {
    const { cancelGeneration, pauseToken } = this;
    return {
      isCanceled: () => this.needs.core.isDisposed || this.cancelGeneration !== cancelGeneration,
      isPaused: () => this.pauseToken !== undefined && this.pauseToken !== pauseToken,
    };
  }

  private placesIn(batchId: string): ReadonlySet<string> {
    const contexts = [...this.needs.contexts.entries()].filter(
      ([, { dirBatchId }]) => dirBatchId === batchId,
    );
    return new Set(contexts.map(([, { filePath, relDir }]) => placeOf(filePath, relDir)));
  }

  private async pick(intent: UploadIntent, scene: TransferScene): Promise<string[]> {
    try {
      const { filePaths } = await this.needs.platform.fs.pickFiles({
        multiple: true,
        imageOnly: intent.imageOnly,
      });
      return filePaths;
    } catch (error) {
      this.tellRefusal({
        scene,
        stage: 'pick_files',
        errorCode: transferErrorCodeOf(error),
        ...failedWith(error, 'upload/failed'),
      });
      throw error;
    }
  }

  private async takeChunk(intake: Intake, paths: string[]): Promise<void> {
    const { core, emptyFolders } = this.needs;
    const { baseRelDir, known, inheritances } = intake;
    const expansions = await this.expand(paths);
    if (intake.isCanceled()) return;
    const items: Item[] = [];
    const emptyDirs: string[] = [];
    paths.forEach((path, at) => {
      const found = itemsOf(path, expansions[at], baseRelDir, intake.intent.imageOnly === true);
      const unknown = found.items.filter(({ path, relDir }) => !known.has(placeOf(path, relDir)));
      // Of a folder, the first file goes on with what its row was.
      if (unknown[0]) unknown[0].inheritance = inheritances.get(path);
      items.push(...unknown);
      emptyDirs.push(...found.emptyDirs);
      if (found.emptyDirs.length || unknown.length < found.items.length) intake.hasOthers = true;
    });
    if (emptyDirs.length) {
      emptyFolders.create(intake.intent, intake.batchId, emptyDirs, intake);
    }
    const more = items.length - paths.length;
    intake.expected += more;
    if (more) core.dispatch(transferActions.batchUploadExpected(more));
    for (let at = 0; at < items.length && !intake.isCanceled(); at += chunkSize) {
      if (at) await breath();
      if (!intake.isCanceled()) this.createTasks(intake, items.slice(at, at + chunkSize));
    }
  }

  private async expand(paths: string[]): Promise<(FolderExpansion | undefined)[]> {
    const { ipc } = this.needs.platform;
    try {
      const expansions = await ipc.invoke(channels.fs.expandFolders, paths);
      if (Array.isArray(expansions) && expansions.length === paths.length) return expansions;
      throw new Error(`${expansions?.length} answers for ${paths.length} paths`);
    } catch (error) {
      log.warn('[TransferService] expandFolders batch unavailable, falling back to per-path:', error);
      return Promise.all(
        paths.map(path =>
          ipc.invoke(channels.fs.expandFolder, path).catch(failure => ({
            files: [],
            dirs: [],
            isDirectory: false,
            ...failedWith(failure, 'upload/failed'),
          })),
        ),
      );
    }
  }

  private createTasks(intake: Intake, items: Item[]): void {
    const { core, reports, uploadScheduler, parallelism, perf, tracker } = this.needs;
    const isPaused = intake.isPaused();
    const snapshots: TransferTaskSnapshot[] = [];
    const inputs: UploadTaskInput[] = [];
    const failures: UploadFailedEvent[] = [];
    for (const item of items) {
      const { snapshot, input } = this.createTask(intake, item, isPaused);
      snapshots.push(snapshot);
      if (!item.why) inputs.push(input);
      else {
        const { taskId, pdirKey, ppdirKey, fileName } = input;
        const about = { fileName, fileSize: 0, stage: 'dir_create', ...item.why };
        failures.push({ taskId, pdirKey, ppdirKey, ...about });
      }
      if (isPaused && !item.why) tracker.pause(snapshot.id);
    }
    intake.created.push(...snapshots);
    core.dispatch(transferActions.tasksUpserted(snapshots));
    for (const failure of failures) {
      perf.count('upload', 'fail');
      reports.notifyUploadFailedOnce(failure);
    }
    if (!isPaused) uploadScheduler.addTasks(inputs);
    parallelism.applySmartParallelism('upload');
  }

  private createTask(
    intake: Intake,
    { path, relDir, size, why, isFolderLink, inheritance }: Item,
    isPaused: boolean,
  ): { snapshot: TransferTaskSnapshot; input: UploadTaskInput } {
    const { core, contexts, tracker } = this.needs;
    const { batchId, trackedBatchId, created, expected } = intake;
    const { seen, ...intent } = intake.intent;
    const state = why
      ? ({ status: 'failed', ...why } as const)
      : ({ status: isPaused ? 'paused' : 'queued', totalBytes: size ?? 0 } as const);
    const taskId = newTaskId();
    const fileName = uploadFileNameOf(intent, path, core.usesWindowsPaths());
    const snapshot = uploadRow(intent, path, {
      id: taskId,
      name: displayNameOf(intent, fileName),
      ...state,
    });
    const inFolder = relDir ? { relDir, dirBatchId: batchId } : undefined;
    const fileSize = size || undefined;
    contexts.keep(taskId, {
      input: intent,
      filePath: path,
      relDir,
      ...inFolder,
      ...(why && { scanFailed: true, isFolderLink }),
      fileSize,
      // The next run takes the same paths after a kill, and makes other tasks for them.
      turn: { id: `${batchId}-${sha1Hex(placeOf(path, relDir))}`, at: 0 },
      ...(!relDir && seen?.[fileName] && { replacing: seen[fileName] }),
    });
    tracker.startAttempt({
      taskId,
      direction: 'upload',
      scene: intake.scene ?? classifyUploadScene(intent, relDir !== ''),
      batchId: trackedBatchId,
      batchSize: Math.max(expected, created.length + 1),
      fileName,
      fileSize,
      inheritance,
    });
    return { snapshot, input: inputOf(snapshot, intent, { filePath: path, fileName, ...inFolder }) };
  }

  private refuse(
    reason: HostFailureCode,
    about: Omit<TransferIntentFailure, 'direction'>,
    code = 'transfer/upload_failed',
  ): TransferError {
    const why = failedBy(reason);
    this.tellRefusal({ ...about, ...why });
    return new TransferError({ code, ...inError(why) });
  }

  private tellRefusal(failure: Omit<TransferIntentFailure, 'direction'>): void {
    this.needs.onIntentFailed({ direction: 'upload', ...failure });
  }
}

const placeOf = (path: string, relDir = '') => `${relDir}:${path}`;

function itemsOf(
  path: string,
  expansion: FolderExpansion | undefined,
  baseRelDir: string,
  imageOnly: boolean,
): { items: Item[]; emptyDirs: string[] } {
  const { errorMessage, failure } = expansion ?? {};
  if (errorMessage !== undefined)
    return { items: [{ path, relDir: baseRelDir, why: { errorMessage, failure } }], emptyDirs: [] };
  if (!expansion?.isDirectory) {
    const isWanted = !imageOnly || isPicture(path);
    return {
      items: isWanted ? [{ path, relDir: baseRelDir, size: expansion?.fileSize }] : [],
      emptyDirs: [],
    };
  }
  const at = (relativePath: string) => joinRelative(baseRelDir, folderOf(relativePath));
  return {
    items: [
      ...expansion.files
        .filter(file => !imageOnly || isPicture(file.absolutePath))
        .map(({ absolutePath, relativePath, size }) => ({
          path: absolutePath,
          relDir: at(relativePath),
          size,
        })),
      ...(expansion.entryErrors ?? []).map(({ absolutePath, relativePath, isFolderLink, ...why }) => ({
        path: absolutePath,
        relDir: at(relativePath),
        isFolderLink,
        why,
      })),
    ],
    emptyDirs: imageOnly ? [] : leafEmptyDirs(expansion).map(dir => joinRelative(baseRelDir, dir)),
  };
}
