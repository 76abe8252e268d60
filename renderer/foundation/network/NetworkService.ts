import { createServiceToken } from '../container/ServiceContainer';

/** Only "offline" counts as offline. */
export type NetworkStatus = 'online' | 'offline' | 'unknown';

export interface NetworkServiceOptions {
  initialStatus?: NetworkStatus;
  /** Feeds the status from outside; answers the feed's stop. */
  onPlatformStatusChange?(setStatus: (status: NetworkStatus) => void): () => void;
}

export const networkServiceToken = createServiceToken<NetworkService>('NetworkService');

/** Knows whether there is a network, and tells who listens when that changes. */
export class NetworkService {
  private status: NetworkStatus;
  private readonly listeners = new Set<(online: boolean) => void>();
  private stopFeed?: () => void;

  constructor({ initialStatus = 'unknown', onPlatformStatusChange }: NetworkServiceOptions = {}) {
    this.status = initialStatus;
    this.stopFeed = onPlatformStatusChange?.(status => this.updateStatus(status));
  }

  isOnline(): boolean {
    return this.status !== 'offline';
  }

  getStatus(): NetworkStatus {
    return this.status;
  }

  /** Answers its stop. */
  onStatusChange(listener: (online: boolean) => void): () => void {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }

  updateStatus(status: NetworkStatus): void {
    if (status === this.status) return;
    this.status = status;
    for (const listener of [...this.listeners]) listener(this.isOnline());
  }

  dispose(): void {
    this.listeners.clear();
    this.stopFeed?.();
    this.stopFeed = undefined;
  }
}
