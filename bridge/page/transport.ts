/** The road to the host, as the desktop shell lays it. The bridge script finds one under the name `transport`. */
export interface PageTransport {
  request(channel: string, args: unknown[]): Promise<unknown>;
  send(channel: string, args: unknown[]): void;
  /** The page waits. */
  sync(channel: string, args: unknown[]): unknown;
  onPush(channel: string, listener: (...args: unknown[]) => void): () => void;
  pathForFile(file: File): string;
}
