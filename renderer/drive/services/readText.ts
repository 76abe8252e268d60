import { channels } from '../../../bridge/channels';
import type { VdBridge } from '../../../bridge/page/vdBridge';
import { isLocalHost } from '../../../common/hosts';
import type { WebText } from '../../../common/networkRecords';
import { ApiError } from '../../foundation/errors';

export type TextPreviewContent = Omit<WebText, 'status'>;

/** The beginning of a text that the service has prepared. */
export async function readText(
  address: string,
  ipc: Pick<VdBridge['ipc'], 'invoke'>,
): Promise<TextPreviewContent> {
  const url = new URL(address);
  if (url.protocol === 'http:' && !isLocalHost(url.hostname)) url.protocol = 'https:';
  const { status, ...text } = await ipc.invoke(channels.network.readText, url.href).catch(cause => {
    throw new ApiError({ status: 0, url: address, cause });
  });
  if (status < 200 || status > 299) throw new ApiError({ status, url: address });
  return text;
}
