/** The account's membership as far as transfers go by it. */
export interface TransferVipState {
  isVip: boolean;
  isSuperVip: boolean;
}
