import { signalAfter } from '../../../common/limit';
import type { DownloadRecord } from '../download/DownloadRecord';
import type { ResumeHead } from '../download/StallRecovery';
import { responseFactsOf, strongEtagOf } from './answerFacts';
import type { ProxyClient } from './ProxyClient';

const limitMs = 5000;

/** Asks whether a download's link still has the content that the download has begun with. */
export async function checkResumeHead(
  proxyClient: ProxyClient,
  { createParams: { downloadInfo }, responseEtag }: DownloadRecord,
  signal: AbortSignal,
): Promise<ResumeHead> {
  const { downloadUrl, cookie, fileSize } = downloadInfo;
  const headers: Record<string, string> = { 'Accept-Encoding': 'identity' };
  if (cookie) headers.Cookie = cookie;
  try {
    const {
      status,
      headers: answered,
      body,
    } = await proxyClient.request({
      method: 'HEAD',
      url: downloadUrl,
      headers,
      signal: AbortSignal.any([signal, signalAfter(limitMs)]),
    });
    body.destroy();
    const { declaredBytes, encoded } = responseFactsOf(answered);
    const isSame = responseEtag === undefined || strongEtagOf(answered.etag) === responseEtag;
    return {
      aligned: status === 200 && !encoded && declaredBytes === fileSize && isSame,
      statusCode: status,
    };
  } catch {
    return { aligned: false };
  }
}
