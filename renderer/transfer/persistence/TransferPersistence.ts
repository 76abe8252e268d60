import { transferArchiveKey, transferTasksKey } from '../../../common/storedTransfers';
import type { DownloadStartInput } from '../../../common/transferInputs';
import type { TransferTaskSnapshot, TransferTaskStatus } from '../../../common/transferTask';
import type { PlatformStorage } from '../../foundation/platform/PlatformAdapter';
import type { AppStore } from '../../foundation/store/appState';
import { failedBy } from '../model/failures';
import type { DownloadTaskInput, MadeFolder, UploadContext } from '../model/records';
import { type TransferState, transferActions } from '../transferSlice';
import { hasChanged, hasNew } from './hasChanged';
import { partitionLists } from './partition';
import { putContextRight, putInputRight } from './putRight';
import { listNames, type TaskLists, type TransferPersistenceMeta } from './records';
import { restoreLists } from './restoreLists';

const writeDelayMs = 5000;
/** A write that takes long is done less often: saving may take this part of the time, and that for new tasks. */
const mostOfTime = 0.02;
const mostForNew = 0.2;
/** So many records are turned into text before the page goes on. */
const recordsInStep = 500;

/** Work that can be done in one go, or with pauses for the page. */
type Steps<Result = void> = Generator<undefined, Result>;

/** What is kept of tasks beside their rows, each kind under its name in the stored list. */
type SideRecords = [name: string, records: [id: string, record: object][]][];

/** Tasks that ran when the client was quit in order. */
export interface QuitRecovery {
  revision: string;
  uploadIds: string[];
  downloadIds: string[];
}

export interface TransferHydrateResult {
  uploadContexts: Map<string, UploadContext>;
  downloadContexts: Map<string, DownloadStartInput>;
  downloadPendingInputs: Map<string, DownloadTaskInput>;
  uploadFolders: Map<string, MadeFolder>;
  /** What the end of the last run has cut off. */
  interrupted: TransferTaskSnapshot[];
  quitRecovery?: QuitRecovery;
}

export interface TransferQuitCommit {
  revision: string;
  /** All of it or nothing. */
  commit(writes: [key: string, value: string | null][]): boolean;
}

/** An account's transfer lists in the host's store, so that the next run has them. */
export class TransferPersistence {
  private uid = '';
  private timer?: ReturnType<typeof setTimeout>;
  /** When the timer ends. */
  private dueAt = 0;
  /** The lists as they are now. */
  private latest?: TransferState;
  /** `isUrgent` when a kill before the next write would cost more than the progress of tasks. */
  private pending?: { state: TransferState; isUrgent: boolean };
  private writing?: Steps;
  /** The earliest time of the next write, and of one for new tasks. */
  private nextWrite = 0;
  private nextForNew = 0;
  private readonly uploadContexts = new Map<string, UploadContext>();
  private readonly downloadContexts = new Map<string, DownloadStartInput>();
  private readonly downloadPendingInputs = new Map<string, DownloadTaskInput>();
  private readonly uploadFolders = new Map<string, MadeFolder>();
  /** Outermost folders that the stored list lacks. A long list takes a while to write, so they have a small entry of their own. */
  private readonly newFolders = new Map<string, MadeFolder>();
  /** Downloads that have left the list or come to their end since it was written. */
  private readonly dropped = new Set<string>();
  /** Records never change: each is turned into text once. */
  private readonly texts = new WeakMap<object, string>();
  private readonly chunkOf = new Map<string, number>();
  private readonly writtenChunks = new Map<number, string>();
  private lastMeta?: string;

  constructor(
    private readonly storage: PlatformStorage,
    /** Uploads that were taken and aren't in the store yet. */
    private readonly noteUnlisted: () => TransferTaskSnapshot[],
    /** Downloads that are in the stored list no more: nobody goes on with them. */
    private readonly forgetTargets: (taskIds: string[]) => void,
  ) {}

  setUid(uid: string): void {
    if (uid === this.uid) return;
    this.uid = uid;
    this.latest = undefined;
    this.dropped.clear();
    this.newFolders.clear();
    this.forgetWritten();
  }

  setUploadContext = (taskId: string, context: UploadContext) =>
    void this.uploadContexts.set(taskId, context);
  removeUploadContext = (taskId: string) => void this.uploadContexts.delete(taskId);
  setDownloadContext = (taskId: string, input: DownloadStartInput) =>
    void this.downloadContexts.set(taskId, input);
  /** When the task is gone from the list. */
  removeDownloadContext = (taskId: string) => {
    this.downloadContexts.delete(taskId);
    this.dropped.add(taskId);
  };
  setDownloadPending = (taskId: string, input: DownloadTaskInput) =>
    void this.downloadPendingInputs.set(taskId, input);
  removeDownloadPending = (taskId: string) => void this.downloadPendingInputs.delete(taskId);
  setUploadFolder = (key: string, folder: MadeFolder, isOutermost: boolean) => {
    this.uploadFolders.set(key, folder);
    if (!isOutermost) return;
    // Somebody may move it at once. After a kill, nobody else would know where the rest of its files belongs.
    this.newFolders.set(key, folder);
    this.writeNewFolders();
    this.writeSoon();
  };
  removeUploadFolder = (key: string) => void this.uploadFolders.delete(key);

  /** Though no row has changed. It takes several steps, and the page goes on in between. */
  writeSoon = () => {
    if (this.latest) this.plan(this.latest, true);
  };

  persistOnChange(previous: TransferState, current: TransferState): void {
    this.latest = current;
    // After a kill, nobody else would know whose half-finished files lie on the disk, or what was dropped.
    if (hasChanged(previous, current)) this.plan(current, hasNew(previous, current));
  }

  /** Writes now. With `quit` the writes are handed over together. */
  flush(state: TransferState, quit?: TransferQuitCommit): boolean {
    if (!this.uid) return false;
    clearTimeout(this.timer);
    this.timer = undefined;
    this.pending = undefined;
    this.writing = undefined;
    try {
      for (const _ of this.write(state, quit));
      return true;
    } catch {
      if (quit) this.forgetWritten();
      return false;
    }
  }

  /** Brings the lists of the account into the store, as a new run finds them. */
  hydrate(dispatch: AppStore['dispatch']): TransferHydrateResult {
    this.forgetWritten();
    const empty = {
      uploadContexts: new Map(),
      downloadContexts: new Map(),
      downloadPendingInputs: new Map(),
      uploadFolders: new Map(),
    };
    try {
      const text = this.storage.getString(this.metaKey);
      if (!text) return { ...empty, interrupted: [] };
      const meta = JSON.parse(text) as Partial<TransferPersistenceMeta>;
      const lists = restoreLists(meta.v === 2 ? meta : { ...meta, order: undefined }, chunk =>
        this.readChunk(chunk),
      );
      this.lastMeta = text;
      const { quitRevision: revision } = meta;
      const quitRecovery = typeof revision === 'string' ? { revision, ...runningAtQuit(lists) } : undefined;
      const interrupted = [...lists.uploads, ...lists.downloads].filter(isCutOff).map(afterRestart);
      const [uploads, downloads, offline] = listNames.map(name => lists[name].map(afterRestart));
      dispatch(transferActions.hydrate({ uploads: uploads!, downloads: downloads!, offline: offline! }));
      for (const name of sideNames) {
        const own = this[name] as Map<string, unknown>;
        own.clear();
        for (const [id, record] of Object.entries(meta[name] ?? {})) own.set(id, record);
      }
      for (const [key, folder] of JSON.parse(this.storage.getString(this.newFoldersKey) ?? '[]')) {
        this.newFolders.set(key, folder);
        this.uploadFolders.set(key, folder);
      }
      for (const [id, context] of this.uploadContexts) this.uploadContexts.set(id, putContextRight(context));
      for (const [id, input] of this.downloadPendingInputs)
        this.downloadPendingInputs.set(id, putInputRight(input));
      return {
        uploadContexts: new Map(this.uploadContexts),
        downloadContexts: new Map(this.downloadContexts),
        downloadPendingInputs: new Map(this.downloadPendingInputs),
        uploadFolders: new Map(this.uploadFolders),
        interrupted,
        quitRecovery,
      };
    } catch {
      return { ...empty, interrupted: [] };
    }
  }

  private plan(state: TransferState, isUrgent: boolean): void {
    this.pending = { state, isUrgent: isUrgent || Boolean(this.pending?.isUrgent) };
    this.writeAt(isUrgent ? this.nextForNew : Math.max(performance.now() + writeDelayMs, this.nextWrite));
  }

  /** Or earlier, when that is planned already. */
  private writeAt(dueAt: number): void {
    if (this.timer !== undefined && this.dueAt <= dueAt) return;
    clearTimeout(this.timer);
    this.dueAt = dueAt;
    this.timer = setTimeout(() => {
      this.timer = undefined;
      if (!this.writing) this.writePending();
    }, dueAt - performance.now());
  }

  private writePending(): void {
    const { pending } = this;
    this.pending = undefined;
    if (pending && this.uid) this.writeInSteps(pending.state, pending.isUrgent);
  }

  private writeInSteps(state: TransferState, isUrgent: boolean): void {
    const steps = this.write(state);
    this.writing = steps;
    let spentMs = 0;
    const goOn = () => {
      if (this.writing !== steps) return;
      const startedAt = performance.now();
      let isDone: boolean | undefined = true;
      try {
        isDone = steps.next().done;
      } catch {} // the next change writes again
      const now = performance.now();
      spentMs += now - startedAt;
      if (!isDone) {
        setTimeout(goOn);
        return;
      }
      this.writing = undefined;
      this.nextWrite = now + spentMs / mostOfTime;
      if (isUrgent) this.nextForNew = now + spentMs / mostForNew;
      // New tasks, or the time of the next write, came during this one.
      if (this.pending && (this.pending.isUrgent || this.timer === undefined)) this.writeAt(this.nextForNew);
    };
    goOn();
  }

  private *write(state: TransferState, quit?: TransferQuitCommit): Steps {
    const lists = { ...state, uploads: [...state.uploads, ...this.noteUnlisted()] };
    const gone = this.forgetFinished(lists);
    // Copied before the first pause: after it, uploads may go on under other ids than those in `lists`.
    const sides = this.sideRecords();
    const folders = [...this.newFolders.keys()];
    const { inline, order, chunks } = partitionLists(lists, this.chunkOf, this.writtenChunks.keys());
    const texts = new Map<number, string>();
    for (const [number, lists] of chunks) texts.set(number, yield* this.listsText(lists));
    const meta = yield* this.metaText(
      { inline, order, chunks: [...chunks.keys()].sort((a, b) => a - b) },
      sides,
      quit?.revision,
    );
    const grown: [string, string | null][] = [];
    const shrunk: [string, string | null][] = [];
    for (const [number, text] of texts) {
      const before = this.writtenChunks.get(number);
      if (text === before) continue;
      this.writtenChunks.set(number, text);
      // After a kill in between, what has left a chunk must still stand somewhere.
      const hasLess = before !== undefined && text.length < before.length;
      (hasLess ? shrunk : grown).push([this.chunkKey(number), text]);
    }
    for (const number of [...this.writtenChunks.keys()]) {
      if (chunks.has(number)) continue;
      this.writtenChunks.delete(number);
      shrunk.push([this.chunkKey(number), null]);
    }
    const metaWrite: [string, string][] = quit || meta !== this.lastMeta ? [[this.metaKey, meta]] : [];
    if (quit) {
      if (!quit.commit([...grown, ...shrunk, ...metaWrite])) throw new Error('传输快照提交失败');
    } else {
      for (const [key, value] of [...grown, ...metaWrite, ...shrunk]) {
        if (value === null) this.storage.removeKey(key);
        else this.storage.setString(key, value);
      }
    }
    this.lastMeta = meta;
    for (const key of folders) this.newFolders.delete(key);
    if (folders.length) this.writeNewFolders();
    if (!gone.length) return;
    for (const id of gone) this.dropped.delete(id);
    this.forgetTargets(gone);
  }

  private writeNewFolders(): void {
    const { storage, newFolders, newFoldersKey } = this;
    if (newFolders.size) storage.setString(newFoldersKey, JSON.stringify([...newFolders]));
    else storage.removeKey(newFoldersKey);
  }

  /** What belongs to a task that can't be tried again is of no use. Answers such downloads. */
  private forgetFinished({ uploads, downloads }: TaskLists): string[] {
    const unfinished = (tasks: TransferTaskSnapshot[]) =>
      new Set(tasks.filter(({ status }) => !isSettled(status)).map(({ id }) => id));
    const [uploadIds, downloadIds] = [unfinished(uploads), unfinished(downloads)];
    for (const id of this.sentOfUnread(uploadIds)) uploadIds.add(id);
    for (const id of this.downloadContexts.keys()) if (!downloadIds.has(id)) this.dropped.add(id);
    for (const name of taskSideNames) {
      const wanted = name === 'uploadContexts' ? uploadIds : downloadIds;
      for (const id of [...this[name].keys()]) if (!wanted.has(id)) this[name].delete(id);
    }
    return [...this.dropped].filter(id => !downloadIds.has(id));
  }

  /** Whoever looks through the rest of a folder must know what has been sent of it, or was canceled. */
  private sentOfUnread(unfinished: ReadonlySet<string>): string[] {
    const contexts = [...this.uploadContexts];
    const unread = contexts.filter(([id, { partlyRead }]) => partlyRead && unfinished.has(id));
    const batches = new Set(unread.map(([, { dirBatchId }]) => dirBatchId));
    const ofThose = contexts.filter(
      ([, { dirBatchId, partlyRead }]) => !partlyRead && batches.has(dirBatchId),
    );
    return ofThose.map(([id]) => id);
  }

  /** Of intakes that aren't through. */
  private foldersInUse(): [string, MadeFolder][] {
    const batches = new Set([...this.uploadContexts.values()].map(({ dirBatchId }) => dirBatchId));
    return [...this.uploadFolders].filter(([, { dirBatchId }]) => batches.has(dirBatchId));
  }

  private sideRecords(): SideRecords {
    return sideNames.map(name => [name, name === 'uploadFolders' ? this.foldersInUse() : [...this[name]]]);
  }

  private readChunk(number: number): Partial<TaskLists> | undefined {
    const text = this.storage.getString(this.chunkKey(number));
    if (!text) return undefined;
    try {
      const lists = JSON.parse(text) as Partial<TaskLists>;
      this.writtenChunks.set(number, text);
      for (const name of listNames) for (const { id } of lists[name] ?? []) this.chunkOf.set(id, number);
      return lists;
    } catch {
      // So that the next write removes it.
      this.writtenChunks.set(number, '');
      return undefined;
    }
  }

  private *metaText(
    { inline, order, chunks }: { inline: TaskLists; order: object; chunks: number[] },
    sides: SideRecords,
    quitRevision?: string,
  ): Steps<string> {
    const parts = ['"v":2'];
    if (quitRevision) parts.push(`"quitRevision":${JSON.stringify(quitRevision)}`);
    parts.push((yield* this.listsText(inline)).slice(1, -1));
    for (const [name, records] of sides) {
      const text = yield* joined(records, ([id, record]) => `${JSON.stringify(id)}:${this.textOf(record)}`);
      parts.push(`"${name}":{${text}}`);
    }
    parts.push(`"order":${JSON.stringify(order)}`, `"chunks":${JSON.stringify(chunks)}`);
    return `{${parts.join()}}`;
  }

  private *listsText(lists: TaskLists): Steps<string> {
    const parts: string[] = [];
    for (const name of listNames) {
      const text = yield* joined(lists[name], task => this.textOf(task));
      parts.push(`"${name}":[${text}]`);
    }
    return `{${parts.join()}}`;
  }

  private textOf(record: object): string {
    let text = this.texts.get(record);
    if (text === undefined) {
      text = JSON.stringify(record);
      this.texts.set(record, text);
    }
    return text;
  }

  private get metaKey(): string {
    return transferTasksKey(this.uid);
  }

  private get newFoldersKey(): string {
    return `new_upload_folders_${this.uid}`;
  }

  private chunkKey(number: number): string {
    return transferArchiveKey(this.metaKey, number);
  }

  private forgetWritten(): void {
    this.writing = undefined;
    this.chunkOf.clear();
    this.writtenChunks.clear();
    this.lastMeta = undefined;
  }
}

function* joined<Item>(items: readonly Item[], textOf: (item: Item) => string): Steps<string> {
  const parts: string[] = [];
  for (let start = 0; start < items.length; start += recordsInStep) {
    if (start) yield;
    parts.push(
      items
        .slice(start, start + recordsInStep)
        .map(textOf)
        .join(),
    );
  }
  return parts.join();
}

const taskSideNames = ['uploadContexts', 'downloadContexts', 'downloadPendingInputs'] as const;
const sideNames = [...taskSideNames, 'uploadFolders'] as const;

const isSettled = (status: TransferTaskStatus) => ['done', 'completed', 'canceled'].includes(status);
const isCutOff = ({ isDir, status }: TransferTaskSnapshot) =>
  !isDir && (status === 'running' || status === 'queued' || status === 'preparing');

function runningAtQuit({ uploads, downloads }: TaskLists): Omit<QuitRecovery, 'revision'> {
  const isFolderAtWork = ({ isDir, parentId, status }: TransferTaskSnapshot) =>
    isDir && !parentId && ['running', 'queued', 'preparing'].includes(status);
  const isRunningFile = ({ isDir, status }: TransferTaskSnapshot) => !isDir && status === 'running';
  return {
    uploadIds: uploads.filter(isRunningFile).map(({ id }) => id),
    downloadIds: downloads.filter(task => isRunningFile(task) || isFolderAtWork(task)).map(({ id }) => id),
  };
}

function afterRestart(task: TransferTaskSnapshot): TransferTaskSnapshot {
  switch (task.status) {
    case 'done':
      return { ...task, status: 'completed', completedAt: task.completedAt ?? task.createdAt };
    case 'running':
      return { ...task, status: 'failed', ...failedBy('task/interrupted') };
    case 'queued':
    case 'preparing':
      return { ...task, status: 'failed', ...failedBy('task/never-begun') };
    default:
      return task;
  }
}
