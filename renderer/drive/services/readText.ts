import { isLocalHost } from '../../../common/hosts';
import { ApiError } from '../../foundation/errors';

/** In bytes. */
const mostShown = 2 * 1024 * 1024;

export interface TextPreviewContent {
  content: string;
  /** There is more of it than is shown. */
  truncated: boolean;
}

/** The beginning of a text that the service has prepared. */
export async function readText(address: string): Promise<TextPreviewContent> {
  const url = new URL(address);
  if (url.protocol === 'http:' && !isLocalHost(url.hostname)) url.protocol = 'https:';
  const response = await fetch(url).catch(cause => {
    throw new ApiError({ status: 0, url: address, cause });
  });
  if (!response.ok) throw new ApiError({ status: response.status, url: address });
  const bytes = await response.arrayBuffer();
  const truncated = bytes.byteLength > mostShown;
  // A character that the cut goes through is left out.
  const decoder = new TextDecoder();
  return { content: decoder.decode(bytes.slice(0, mostShown), { stream: truncated }), truncated };
}
