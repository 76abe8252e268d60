/** A link from outside into the client, as the main page gets it. */
export interface DeepLinkEvent {
  /** The whole link as received. */
  url: string;
  action: 'download' | 'playVideo' | 'unknown';
  params: Record<string, string>;
}
