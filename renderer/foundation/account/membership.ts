import type { TransferVipState } from '../../../common/transferVip';
import type { AppStore } from '../store/appState';
import type { UserInfo } from './records';

export function transferVipStateOf(info: UserInfo | null): TransferVipState {
  if (!info) return { isVip: false, isSuperVip: false };
  const isSuperVip = info.vipDetail.isSuperVip || info.vipType === 2;
  return { isVip: isSuperVip || info.vipType > 0 || info.vipDetail.isVip, isSuperVip };
}

/** Tells the membership now and whenever it changes, but not before it is known. Answers its stop. */
export function followMembership(store: AppStore, tell: (state: TransferVipState) => void): () => void {
  let told: TransferVipState | undefined;
  const look = () => {
    const { info } = store.getState().user;
    if (!info && !told) return;
    const state = transferVipStateOf(info);
    if (state.isVip === told?.isVip && state.isSuperVip === told.isSuperVip) return;
    told = state;
    tell(state);
  };
  look();
  return store.subscribe(look);
}
