/** What the shell hands to the script that runs in own pages before theirs: the road to the host. */
export interface PageTransport {
  request(channel: string, args: unknown[]): Promise<unknown>;
  send(channel: string, args: unknown[]): void;
  /** The page waits. Sees every send and request that was made before it. */
  sync(channel: string, args: unknown[]): unknown;
  onPush(channel: string, listener: (...args: unknown[]) => void): () => void;
  /** Empty for a file that didn't come from the local disk. */
  pathForFile(file: File): string;
}
