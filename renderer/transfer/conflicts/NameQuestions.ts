import { OneByOne } from '../../../common/OneByOne';
import type { UploadConflict } from '../model/records';
import { askAboutConflicts, type ConflictChoice, type ConflictResolution } from './askAboutConflicts';

interface OpenQuestion {
  conflict: UploadConflict;
  answer(choice: ConflictChoice): void;
}

/** Has a person decide about names that are taken; `ConflictDialogHost` shows the questions. */
export class NameQuestions {
  private open?: OpenQuestion;
  private readonly turns = new OneByOne();
  private isOver = false;
  private readonly followers = new Set<() => void>();

  readonly getOpen = (): OpenQuestion | undefined => this.open;

  readonly follow = (follower: () => void): (() => void) => {
    this.followers.add(follower);
    return () => void this.followers.delete(follower);
  };

  /** A second upload asks when the first has its answers. */
  resolve(conflicts: UploadConflict[]): Promise<ConflictResolution> {
    return this.turns.take(async () => {
      const answers = await askAboutConflicts(conflicts, conflict => this.ask(conflict));
      this.show(undefined);
      return answers;
    });
  }

  /** Nobody is there any more to be asked. */
  dispose(): void {
    this.isOver = true;
    this.open?.answer({ action: 'cancel', applyAll: false });
  }

  private ask(conflict: UploadConflict): Promise<ConflictChoice> {
    if (this.isOver) return Promise.resolve({ action: 'cancel', applyAll: false });
    return new Promise(answer => this.show({ conflict, answer }));
  }

  private show(question: OpenQuestion | undefined): void {
    this.open = question;
    for (const follower of this.followers) follower();
  }
}
