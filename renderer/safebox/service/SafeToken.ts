import { SafeBoxNotUnlockedError, SafeBoxTokenExpiredError } from '../../foundation/errors';
import type { AppStore } from '../../foundation/store/appState';
import type { FromSafeBox } from '../api/SafeBoxApi';
import { safeBoxActions } from '../safeBoxSlice';
import { isTokenRefused } from './safeBoxFailures';

interface SafeTokenNeeds {
  store: Pick<AppStore, 'dispatch' | 'getState'>;
  /** The service takes the token no longer. */
  onRunOut(): void;
}

/** What the open box answers to. Only the store keeps it, and without it the box is locked. */
export class SafeToken {
  constructor(private readonly needs: SafeTokenNeeds) {}

  /** Fails when the box is locked. */
  get held(): string {
    const { safeToken } = this.needs.store.getState().safeBox;
    if (safeToken === null) throw new SafeBoxNotUnlockedError();
    return safeToken;
  }

  /**
   * Asks inside the box. Answers come late: a fresh token counts only in place of the one that was sent, or a box that was
   * locked meanwhile would open by itself. Nor does the end of an old token lock a box that was opened anew.
   */
  async ask<Answer>(command: (safeToken: string) => Promise<Answer>, sent = this.held): Promise<Answer> {
    const isStillHeld = () => this.needs.store.getState().safeBox.safeToken === sent;
    try {
      const answer = await command(sent);
      const { renewedToken } = (answer ?? {}) as FromSafeBox;
      if (renewedToken && isStillHeld()) this.needs.store.dispatch(safeBoxActions.setSafeToken(renewedToken));
      return answer;
    } catch (error) {
      this.noteFailure(error, sent);
      throw isTokenRefused(error) ? new SafeBoxTokenExpiredError(error) : error;
    }
  }

  /** Uploads ask by themselves, and may be the first to hear that the token has run out. */
  noteFailure(error: unknown, sent: string): void {
    if (isTokenRefused(error) && this.needs.store.getState().safeBox.safeToken === sent)
      this.needs.onRunOut();
  }
}
