import type { DiskItem } from '../../../common/diskItem';
import type { HostFailureCode } from '../../../common/hostFailure';
import { isTerminalTransferStatus, type TransferTaskSnapshot } from '../../../common/transferTask';
import { replacedIsGone, replacedIsOther } from '../../../common/wire/harbelOrdiskClient';
import { isGone } from '../../drive/api/isGone';
import type { PlatformAdapter } from '../../foundation/platform/PlatformAdapter';
import { Gathered } from '../Gathered';
import { UploadError } from '../model/errors';
import { failedBy, failedUpload } from '../model/failures';
import type {
  InstantUploadResult,
  SeenFile,
  SendQuestion,
  UploadContext,
  UploadQuestion,
  UploadTarget,
} from '../model/records';
import type { RowFollower, TransferCore } from '../service/TransferCore';
import type { TransferAttemptTracker } from '../tracking/TransferAttemptTracker';
import { transferActions } from '../transferSlice';
import type { CloudFolders } from './CloudFolders';
import type { UploadContexts } from './UploadContexts';
import { uploadFileNameOf } from './uploadNames';

export interface DriveContent {
  queryDirContent(dirKey: string): Promise<DiskItem[]>;
  /** Those in the folder that have these names. */
  findFiles(dirKey: string, names: ReadonlySet<string>): Promise<DiskItem[]>;
  /** The time of the service, as the files there bear it. */
  serviceNow(): number;
}

interface Needs extends DriveContent {
  /** For what is chosen now. */
  choiceTime(): number;
  platform: PlatformAdapter;
  core: TransferCore;
  contexts: UploadContexts;
  folders: CloudFolders;
  tracker: TransferAttemptTracker;
}

type Files = ReadonlyMap<string, DiskItem>;

const outdated = 'upload_outdated';
const replacedGone = 'upload_replaced_gone';

/** Something newer lies in its place. */
export const isOutdated = ({ errorReason }: TransferTaskSnapshot): boolean => errorReason === outdated;

/** The file to replace is no longer there. Tried again, the upload becomes a new file. */
const hasLostReplaced = ({ errorReason }: TransferTaskSnapshot): boolean => errorReason === replacedGone;

/** Another try would do something else than was asked for at first. The row says what, so only its own retry does it. */
export const isNewChoice = (row: TransferTaskSnapshot): boolean => isOutdated(row) || hasLostReplaced(row);

/** Edits have rules of their own. */
export const replaces = ({ input }: UploadContext): boolean =>
  input.fileExistOption === 1 && !input.nativeEditFileId;

const chosenAtOf = ({ input }: UploadContext): number => input.chosenAt ?? 0;

const failed = (why: HostFailureCode, errorReason: string) => failedUpload(failedBy(why), { errorReason });

const nothing: SeenFile = { key: '', modifyTime: 0 };
export const seenOf = ({ key, version, modifyTime }: SeenFile): SeenFile => ({ key, version, modifyTime });

/**
 * What uploads may replace:
 * - An upload replaces only the file that its user has seen in its place, as it was then. Each question names that state, and
 *   the service refuses to replace any other, up to the moment in which it lists the file.
 * - Its user has seen what the question about the taken name was about. Into folders that are merged nobody has looked: there
 *   the time of that question stands for the state.
 * - What is refused fails, and its row says why. Only then is another try a new choice, about what the row spoke of.
 * - Of this list's uploads to one place the one that was chosen last stays, whichever comes through first.
 * - One upload makes one file, however often it is asked for: each question is its next turn, takes the place of what an
 *   earlier one has made, and from then on the service does nothing more for those.
 *
 * An older service ignores all that, and its listings tell no versions. For it, the page looks once before each question.
 */
export class Replacements implements RowFollower {
  /** By folder. Uploads that wait for the same one look together. */
  private readonly looks = new Map<string, Promise<Files | undefined>>();
  private readonly arrived = new Gathered(uploads => this.endOlder(uploads));
  /** Uploads that were ended because a newer one has arrived in their place. */
  private readonly overtaken = new Set<string>();
  /** A listing has told versions. */
  private isHeldByService = false;

  constructor(private readonly needs: Needs) {
    needs.core.follow(this);
  }

  completed(upload: TransferTaskSnapshot): void {
    const context = this.needs.contexts.get(upload.id);
    if (context && replaces(context)) this.arrived.add(upload);
  }

  replaced(): void {
    this.clear();
  }

  clear(): void {
    this.arrived.clear();
    this.overtaken.clear();
    this.looks.clear();
  }

  /** Has the question sent with what the upload may replace. */
  async ask(
    taskId: string,
    { pdirKey }: Pick<UploadTarget, 'pdirKey'>,
    check: () => void,
    send: SendQuestion,
  ): Promise<InstantUploadResult> {
    for (;;) {
      await this.look(taskId, pdirKey, check);
      this.arrived.flush();
      if (this.overtaken.has(taskId)) throw failed('upload/outdated', outdated);
      try {
        const answer = await send(this.nextQuestion(taskId));
        this.noteAnswer(taskId, answer);
        return answer;
      } catch (error) {
        const ret = error instanceof UploadError && error.ret;
        if (ret !== replacedIsOther && ret !== replacedIsGone) throw error;
        check();
        // The service also says so when the file that this upload made earlier has moved into the safe box.
        if (ret === replacedIsGone) throw failed('upload/replaces-nothing', replacedGone);
        await this.meet(taskId, pdirKey, check);
      }
    }
  }

  /** For the retry of a row that has said what lies there now: from here on the upload may replace that. */
  chooseAgain(row: TransferTaskSnapshot): void {
    const { contexts, choiceTime } = this.needs;
    const context = contexts.get(row.id);
    if (!context || !isNewChoice(row)) return;
    // Without its old turn it is another upload for the service. With that, it would replace what the first try has brought
    // unheard, though others have saved there since.
    const { found = context.replacing, turn, ...others } = context;
    const { chosenAt, seenAt = chosenAt } = context.input;
    const input = { ...context.input, chosenAt: choiceTime(), seenAt };
    // Its row has said that it becomes a new file, whatever others have put there since.
    if (hasLostReplaced(row)) input.fileExistOption = 2;
    contexts.keep(row.id, { ...others, replacing: found, input });
  }

  private nextQuestion(taskId: string): UploadQuestion {
    const { contexts, serviceNow } = this.needs;
    const context = contexts.get(taskId)!;
    const { id = taskId, at = 0 } = context.turn ?? {};
    // After a kill nobody here knows the last turn, but it was earlier.
    const turn = { id, at: Math.max(at + 1, Math.round(serviceNow())) };
    contexts.keep(taskId, { ...context, turn });
    if (!replaces(context)) return { fileExistOption: 2, turn };
    const { replacing } = context;
    return { fileExistOption: 1, ...(replacing ? { replacing } : { seenAt: this.seenAt(context) }), turn };
  }

  private seenAt({ input }: UploadContext): number {
    const { chosenAt = this.needs.serviceNow(), seenAt = chosenAt } = input;
    return Math.round(seenAt);
  }

  /** From now on it may replace only what the service has found there. */
  private noteAnswer(
    taskId: string,
    { instantSuccess, fileId: key = '', fileVersion = 1 }: InstantUploadResult,
  ): void {
    const { contexts } = this.needs;
    const context = contexts.get(taskId);
    if (!context || !replaces(context)) return;
    const before = fileVersion > 1 ? { key, version: fileVersion - 1, modifyTime: 0 } : nothing;
    const { replacing = instantSuccess ? undefined : before } = context;
    contexts.keep(taskId, { ...context, replacing, madeVersion: fileVersion });
  }

  /** An older service replaces whatever is there: for it, this fails when that isn't what the upload may replace. */
  private async look(taskId: string, pdirKey: string, check: () => void): Promise<void> {
    const { contexts, queryDirContent } = this.needs;
    const context = contexts.get(taskId);
    if (!context || !replaces(context)) return;
    if (this.isHeldByService || context.replacing?.version !== undefined) return;
    const look =
      this.looks.get(pdirKey) ??
      queryDirContent(pdirKey)
        .then(
          items => this.see(pdirKey, items),
          error => {
            // The question tells that, too, and then the folder may be made anew.
            if (!isGone(error)) throw error;
            return undefined;
          },
        )
        .finally(() => this.looks.delete(pdirKey));
    this.looks.set(pdirKey, look);
    const files = await look;
    check();
    if (!files) return;
    const { replacing } = contexts.get(taskId)!;
    const { key, modifyTime } = files.get(this.nameOf(context)) ?? nothing;
    const isAsSeen = key === replacing?.key && modifyTime === replacing?.modifyTime;
    if (!isAsSeen) await this.meet(taskId, pdirKey, check);
  }

  /** Notes for each upload into this folder which file it may replace. Nothing for a service that checks versions. */
  private see(pdirKey: string, items: readonly DiskItem[]): Files | undefined {
    const { contexts, folders } = this.needs;
    const files = new Map(items.flatMap(item => (item.isDir ? [] : [[item.name, item]])));
    this.isHeldByService = items.some(({ version }) => version !== undefined);
    if (this.isHeldByService) return undefined;
    for (const [id, context] of contexts.entries()) {
      if (!replaces(context) || context.replacing || folders.knownTarget(context)?.pdirKey !== pdirKey)
        continue;
      const there = files.get(this.nameOf(context));
      const isSeen = there && there.modifyTime <= this.seenAt(context);
      contexts.keep(id, { ...context, replacing: isSeen ? seenOf(there) : nothing });
    }
    return files;
  }

  /**
   * There lies something else than its user has seen, or nothing. It goes on where that is an older upload of this list;
   * else its row says what it has met.
   */
  private async meet(taskId: string, pdirKey: string, check: () => void): Promise<void> {
    const { contexts, findFiles } = this.needs;
    const [there] = await findFiles(pdirKey, new Set([this.nameOf(contexts.get(taskId)!)]));
    check();
    const context = contexts.get(taskId)!;
    const found = there ? seenOf(there) : nothing;
    const own = there && this.uploadOf(there);
    const isOlder = own && chosenAtOf(own) <= chosenAtOf(context);
    // This upload has brought it itself, just before a kill: no row tells of that.
    const isSame = there?.sha?.toLowerCase() === context.fileSha;
    const mayGoOn = isOlder || isSame;
    contexts.keep(taskId, mayGoOn ? { ...context, replacing: found } : { ...context, found });
    if (mayGoOn) return;
    if (!there) throw failed('upload/replaces-nothing', replacedGone);
    if (own) throw failed('upload/outdated', outdated);
    const { key } = context.replacing ?? nothing;
    throw failed(key && key !== there.key ? 'upload/replaces-other' : 'upload/replaces-newer', outdated);
  }

  /** The upload of this list whose content the file has now. */
  private uploadOf({ key, sha }: DiskItem): UploadContext | undefined {
    const { core, contexts } = this.needs;
    const rows = core.getTransferStateView().uploads;
    const row = rows.find(
      ({ id, targetFileId }) => targetFileId === key && contexts.get(id)?.fileSha === sha?.toLowerCase(),
    );
    return row && contexts.get(row.id);
  }

  /** Ends uploads that were chosen earlier for the same places: they would replace what has just arrived. */
  private endOlder(arrived: readonly TransferTaskSnapshot[]): void {
    const { core, contexts, folders, platform, tracker } = this.needs;
    const newer = arrived.flatMap(({ id, targetDirKey }) => {
      const context = contexts.get(id);
      return context ? [{ targetDirKey, context, name: this.nameOf(context) }] : [];
    });
    const newest = Math.max(...newer.map(({ context }) => chosenAtOf(context)));
    const successors = new Map<string, UploadContext>();
    for (const [id, context] of contexts.entries()) {
      // Of a folder with thousands of files, each is as new as the others.
      if (chosenAtOf(context) >= newest || !replaces(context)) continue;
      const name = this.nameOf(context);
      const there = newer.find(
        upload =>
          upload.name === name &&
          chosenAtOf(upload.context) > chosenAtOf(context) &&
          upload.targetDirKey === folders.knownTarget(context)?.pdirKey,
      );
      if (there) successors.set(id, there.context);
    }
    if (!successors.size) return;
    const ended = core
      .getTransferStateView()
      .uploads.filter(
        row =>
          successors.has(row.id) &&
          (row.status === 'failed' || !isTerminalTransferStatus(row.status)) &&
          !isOutdated(row),
      );
    if (!ended.length) return;
    for (const { id } of ended) {
      this.overtaken.add(id);
      // What the newer one has made of the file. The next run can't find that out: of what has arrived, it knows only the row.
      const { replacing, madeVersion: version } = successors.get(id)!;
      const found = replacing?.version && { ...replacing, version };
      if (found) contexts.keep(id, { ...contexts.get(id)!, found });
      tracker.settleCancelled(id, 'cancel_upload');
      core.pausedTasks.delete(id);
      core.release(id);
      void platform.upload.pause(id).catch(() => {}); // the service has withdrawn its grant
    }
    const about = { status: 'failed', ...failedBy('upload/outdated'), errorReason: outdated } as const;
    core.dispatch(transferActions.tasksUpserted(ended.map(row => ({ ...row, ...about }))));
  }

  private nameOf({ input, filePath }: UploadContext): string {
    return uploadFileNameOf(input, filePath, this.needs.core.usesWindowsPaths());
  }
}
