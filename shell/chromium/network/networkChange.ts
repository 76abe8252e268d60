import { networkInterfaces } from 'node:os';

const oftenMs = 1000;

/** Notices that the machine has other addresses than before. The system doesn't tell. */
export class NetworkChange {
  private known = addresses();
  private lookedAt = Date.now();

  /** Since it was last asked. */
  happened(): boolean {
    if (Date.now() - this.lookedAt < oftenMs) return false;
    this.lookedAt = Date.now();
    const before = this.known;
    this.known = addresses();
    return this.known !== before;
  }
}

const addresses = () =>
  Object.values(networkInterfaces())
    .flatMap(each => each?.map(({ address }) => address))
    .join();
