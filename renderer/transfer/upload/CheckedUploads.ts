import { channels } from '../../../bridge/channels';
import type { TransferTaskSnapshot } from '../../../common/transferTask';
import { createLogger } from '../../foundation/log';
import type { PlatformAdapter } from '../../foundation/platform/PlatformAdapter';
import type { NameQuestions } from '../conflicts/NameQuestions';
import { uploadWithConflictCheck } from '../conflicts/uploadWithConflictCheck';
import type { ConflictCheckResult, UploadIntent } from '../model/records';
import type { PersistenceCallbacks } from '../serviceDeps';
import { type DriveContent, seenOf } from './Replacements';
import type { Inheritances, UploadIntake } from './UploadIntake';

interface Needs extends Pick<DriveContent, 'queryDirContent' | 'serviceNow'> {
  platform: PlatformAdapter;
  intake: UploadIntake;
  questions: NameQuestions;
  stored: Pick<PersistenceCallbacks, 'writeSoon'>;
}

const log = createLogger('TransferService');

/** What was chosen without what was skipped, as it goes up together. */
export interface SentFiles {
  filePaths: string[];
  tasks: TransferTaskSnapshot[];
}

/** Uploads of people, who say first what becomes of names that are taken. */
export class CheckedUploads {
  constructor(private readonly needs: Needs) {}

  async take(
    intent: UploadIntent & { filePaths: string[] },
    inheritances?: Inheritances,
  ): Promise<SentFiles[]> {
    const { platform, intake, questions, stored, serviceNow } = this.needs;
    let sent: SentFiles[] = [];
    // Neither a slow service nor a kill meanwhile makes anybody think that nothing was dropped.
    const waiting = intake.announce(intent);
    try {
      await uploadWithConflictCheck({
        ...intent,
        areFolders: paths => platform.ipc.invoke(channels.fs.areFolders, paths),
        serviceNow,
        checkConflicts: (dirKey, names) => this.checkUploadConflicts(dirKey, names),
        resolveConflicts: async conflicts =>
          waiting.isCanceled() ? { canceled: true, fileActions: new Map() } : questions.resolve(conflicts),
        async addUploads(intents) {
          if (waiting.isCanceled()) return;
          const taken = intents.map(intent => intake.take(intent, undefined, undefined, inheritances));
          waiting.end();
          // Soon the names are taken by this upload itself: after a kill, nobody shall be asked about those.
          stored.writeSoon();
          sent = (await Promise.all(taken)).map((tasks, at) => ({
            filePaths: intents[at]!.filePaths!,
            tasks,
          }));
        },
      });
    } finally {
      waiting.end();
    }
    return sent;
  }

  private async checkUploadConflicts(dirKey: string, names: string[]): Promise<ConflictCheckResult> {
    const { queryDirContent } = this.needs;
    try {
      const there = new Map((await queryDirContent(dirKey)).map(item => [item.name, item]));
      const conflicts = names.flatMap(fileName => {
        const item = there.get(fileName);
        if (!item) return [];
        const { isDir } = item;
        return [{ fileName, isDir, ...(!isDir && { seen: seenOf(item) }) }];
      });
      const nonConflicts = names.filter(name => !there.has(name));
      return { hasConflict: conflicts.length > 0, conflicts, nonConflicts };
    } catch (error) {
      // The service looks once more when the file comes.
      log.warn('[TransferService] checkUploadConflicts: queryDirContent 失败，降级为无冲突检测', error);
      return { hasConflict: false, conflicts: [], nonConflicts: [...names] };
    }
  }
}
