import type { TransferVipState } from '../../common/transferVip';

/** What the account's membership means for transfers. Pages tell it. */
export class TransferMembership {
  private state: TransferVipState = { isVip: false, isSuperVip: false };

  get(): TransferVipState {
    return { ...this.state };
  }

  set(state: unknown): void {
    this.state = normalizeTransferVipState(state);
  }

  /** How many connections a file gets. */
  resolveDownloadChannelCount(wanted?: number): number {
    return usable(wanted) ?? (this.state.isSuperVip ? 4 : 2);
  }

  resolveUploadChannelCount(wanted?: number): number {
    return usable(wanted) ?? (this.state.isSuperVip ? 6 : 4);
  }
}

export function normalizeTransferVipState(value: unknown): TransferVipState {
  const { isVip, isSuperVip } = Object(value);
  return { isVip: isVip === true || isSuperVip === true, isSuperVip: isSuperVip === true };
}

const usable = (count: number | undefined) =>
  count !== undefined && Number.isFinite(count) && count > 0 ? Math.trunc(count) : undefined;
