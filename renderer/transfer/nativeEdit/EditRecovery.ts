import type { NativeEditChange } from '../../../common/nativeOpen';

const NATIVE_EDIT_RECOVERY_DELAYS_MS = [30_000, 120_000, 600_000];

interface RecoveryNeeds {
  list(): Promise<NativeEditChange[]>;
  /** Fails when nobody could tell what to do with the edit. */
  restore(backup: NativeEditChange): Promise<void>;
  onGivenUp(): void;
}

/** Brings back the saved edits that an earlier run hasn't sent. What fails is tried again, a few times. */
export class EditRecovery {
  private current?: Promise<void>;
  private failures = 0;
  private timer?: ReturnType<typeof setTimeout>;
  private isDisposed = false;

  constructor(private readonly needs: RecoveryNeeds) {}

  recover(): Promise<void> {
    this.current ??= this.restoreBackups();
    return this.current;
  }

  /** Done when no recovery runs. */
  async settled(): Promise<void> {
    await this.current;
  }

  dispose(): void {
    this.isDisposed = true;
    clearTimeout(this.timer);
  }

  private async restoreBackups(): Promise<void> {
    try {
      const backups = await this.needs.list();
      if (this.isDisposed) return;
      const outcomes = await Promise.allSettled(backups.map(backup => this.needs.restore(backup)));
      if (outcomes.some(({ status }) => status === 'rejected')) this.scheduleRecoveryRetry();
    } catch {
      this.scheduleRecoveryRetry();
    }
  }

  private scheduleRecoveryRetry(): void {
    if (this.isDisposed) return;
    const delay = NATIVE_EDIT_RECOVERY_DELAYS_MS[this.failures++];
    if (delay === undefined) {
      this.needs.onGivenUp();
      return;
    }
    clearTimeout(this.timer);
    this.timer = setTimeout(() => {
      this.current = this.restoreBackups();
    }, delay);
  }
}
