import { transferVipStateOf } from '../../foundation/account/membership';
import type { AppStore } from '../../foundation/store/appState';
import type { SafeBoxApi } from '../api/SafeBoxApi';
import type { SafeBoxSetupStatus } from '../records';
import { safeBoxActions } from '../safeBoxSlice';
import { refusalOf } from './safeBoxFailures';

interface StatusNeeds {
  api: SafeBoxApi;
  store: Pick<AppStore, 'dispatch' | 'getState'>;
}

/** Whether the account may use the box, and has set it up. */
export class SafeBoxStatus {
  private turn = 0;

  constructor(private readonly needs: StatusNeeds) {}

  /** Fails when that can't be told; what was known stays. */
  check = async (): Promise<SafeBoxSetupStatus> => {
    const turn = ++this.turn;
    const { api, store } = this.needs;
    try {
      const { hasPassword, ...keys } = await api.checkStatus();
      if (turn !== this.turn) return this.known;
      store.dispatch(safeBoxActions.setSafeBoxDirKeys(keys));
      if (this.isMember) this.set(hasPassword ? 'ready' : 'not_setup');
      else this.set(hasPassword ? 'vip_expired' : 'not_member');
    } catch (error) {
      const refusal = refusalOf(error);
      if (!refusal) throw error;
      const isForMembers = refusal.status === 'not_setup' && !this.isMember;
      if (turn === this.turn) this.set(isForMembers ? 'not_member' : refusal.status);
    }
    return this.known;
  };

  /** Checks that are under way know less. */
  set(status: SafeBoxSetupStatus): void {
    this.turn++;
    this.needs.store.dispatch(safeBoxActions.setSetupStatus(status));
  }

  private get known(): SafeBoxSetupStatus {
    return this.needs.store.getState().safeBox.setupStatus;
  }

  /** Until the account is known, nobody is turned away. */
  private get isMember(): boolean {
    const { info } = this.needs.store.getState().user;
    return !info || transferVipStateOf(info).isVip;
  }
}
