import { setTimeout as wait } from 'node:timers/promises';
import { signalAfter } from '../../common/limit';
import type { UpdatePolicy, VersionIdentity } from '../../common/updatePolicy';
import { createVersionRequestSigner, pathWithQuery } from '../../common/version/requestSigner';
import type { SessionResponse, ShellSession } from '../../shell/types';
import type { MainLogger } from '../log/logger';

const policyPath = '/update-service/client/version/policy';
const longestMs = 10_000;
const patienceMs = 6000;
const goodClockMs = 5 * 60 * 1000;

export type PolicyMode = 'check' | 'push';

export interface PolicyRequest {
  baseUrl: string;
  appKey: string;
  identity: VersionIdentity;
  deviceId: string;
  mode?: PolicyMode;
  credential?: { uid: string; uidKey?: string };
  session: Pick<ShellSession, 'request'>;
  onRequestStarted?(): void;
  log: Pick<MainLogger, 'info' | 'warn'>;
  limits?: { longestMs: number; patienceMs: number };
}

/** Asks the service which version this client should run. */
export async function fetchUpdatePolicy(request: PolicyRequest): Promise<UpdatePolicy> {
  const { log, limits = { longestMs, patienceMs } } = request;
  const url = `${request.baseUrl}${policyPath}?${queryOf(request)}`;
  log.info('[policyFetcher] 拉取 policy:', maskPolicyUrl(url));
  let response = await exchange(url, request, limits.longestMs);
  if (response.status === 429) {
    log.warn('[policyFetcher] policy 限流，6000ms 后重试（第 1 次）');
    await wait(limits.patienceMs);
    response = await exchange(url, request, limits.longestMs);
  }
  const { status, headers } = response;
  const text = new TextDecoder().decode(response.body);
  if (status === 401) throw new Error(`policy 鉴权失败（401）：${text || reasonOf(headers.date)}`);
  if (status < 200 || status > 299) throw new Error(`policy 拉取失败：HTTP ${status} ${text}`);
  const policy = JSON.parse(text);
  if (!isPolicy(policy)) throw new Error('policy 拉取失败：不是版本策略');
  const { latestVersion, forceUpdate, rollout } = policy;
  log.info(
    `[policyFetcher] policy 拉取成功: latestVersion=${latestVersion} forceUpdate=${forceUpdate} rollout=${rollout}`,
  );
  return policy;
}

/** As it may stand in the log. */
export function maskPolicyUrl(address: string): string {
  if (!URL.canParse(address)) return policyPath;
  return pathWithQuery(address)
    .replace(/([?&]deviceId=)[^&]*?([^&]{0,4})(?=&|$)/, '$1…$2')
    .replace(/([?&]accountId=)[^&]*/, '$1***');
}

function queryOf({ identity, deviceId, mode = 'check', credential }: PolicyRequest): URLSearchParams {
  const { product, version, buildId, channel, env, platform, arch, clientId } = identity;
  const told = Object.entries({ channel, env, platform, arch, clientId }).filter(([, value]) => value);
  return new URLSearchParams({
    product,
    version,
    deviceId,
    kind: 'update',
    mode,
    currentBuildRunId: buildId,
    ...Object.fromEntries(told),
    ...(credential && { accountId: credential.uid }),
  });
}

async function exchange(url: string, request: PolicyRequest, limitMs: number): Promise<SessionResponse> {
  const { appKey, credential, session, onRequestStarted } = request;
  const signer = createVersionRequestSigner({ appKey, getCredential: async () => credential });
  const headers = await signer.sign({ method: 'GET', url });
  const signal = signalAfter(limitMs);
  try {
    const answer = session.request({
      url,
      method: 'GET',
      headers,
      cookie: '',
      signal,
      isAnonymous: true,
      // The account's key travels with it.
      redirect: async () => 'refuse',
    });
    onRequestStarted?.();
    return await answer;
  } catch (error) {
    if (signal.aborted) throw new Error('policy 拉取超时（10s），后端可能不可达', { cause: error });
    throw error;
  }
}

function reasonOf(date: string | undefined): string {
  const differenceMs = Math.abs(Date.parse(date ?? '') - Date.now());
  if (!(differenceMs > goodClockMs)) return '签名错或 appKey 失效';
  return `本地时间偏差约 ${Math.round(differenceMs / 60_000)} 分钟，需校时`;
}

/** A hotel's sign-in page answers everything, too. */
function isPolicy(value: unknown): value is UpdatePolicy {
  const { disabled, latestVersion } = Object(value);
  return typeof disabled === 'boolean' && typeof latestVersion === 'string';
}
