import { stat } from 'node:fs/promises';
import path from 'node:path';
import type { UpdatePolicy } from '../../common/updatePolicy';
import { decide, type OfferRequest } from '../../common/version/decide';
import { hmacSha256Hex, textToSign } from '../../common/version/requestSigner';
import { profileMapping } from '../../common/version/vocabulary';
import type { Cloud } from '../Cloud';
import type { CloudRequest } from '../CloudRequest';
import { fileAnswer } from '../contents/fileAnswer';
import { type Answer, json, type Route, refuse } from '../route';

const goodForMs = 5 * 60 * 1000;

/** The update-policy service, also on the web site, where pages reach it, and the packages. */
export function updateRoutes(cloud: Cloud, site: string): Route[] {
  const { config, control, updateOffers } = cloud;
  const hostOf = (address: string) => new URL(address).hostname;
  return [
    ...[hostOf(config.updatePolicyAddress), site].flatMap((host): Route[] => [
      {
        host,
        method: 'GET',
        path: '/update-service/client/version/policy',
        run: async request => (await refusalOf(request, '', cloud)) ?? json(policyFor(request, cloud)),
      },
      {
        host,
        method: 'POST',
        path: '/update-service/client/version/report',
        async run(request) {
          const report = await request.json();
          const refusal = await refusalOf(request, JSON.stringify(report), cloud);
          if (refusal) return refusal;
          control.versionReports.push(report);
          return json({});
        },
      },
    ]),
    {
      host: hostOf(config.releaseFolders.other),
      method: 'GET',
      path: '/client/*',
      async run(request) {
        const [, version, name] = /^([\d.]+)\/([\w-][\w.-]*)$/.exec(request.after('/client/')) ?? [];
        if (!version || !name) return refuse(404, 'Not found');
        const file = path.join(updateOffers.folderOf(version), name);
        const about = await stat(file).catch(() => undefined);
        if (!about) return refuse(404, 'Not found');
        return fileAnswer(file, { sha: `${about.size}-${about.mtimeMs}`, size: about.size, name }, request);
      },
    },
  ];
}

/** What is wrong with the request's signature. */
async function refusalOf(
  { method, address, headers }: CloudRequest,
  body: string,
  { config, store }: Cloud,
): Promise<Answer | undefined> {
  const timestamp = String(headers['x-timestamp']);
  const now = store.clock.now();
  if (Math.abs(now - Number(timestamp)) > goodForMs) {
    return { status: 401, headers: { date: new Date(now).toUTCString() } };
  }
  const key = config.updatePolicyAppKey;
  const signature = await hmacSha256Hex(key, await textToSign({ method, path: address, timestamp, body }));
  const wanted = `V1-HMAC-SHA256 Credential=${key}, SignedHeaders=x-timestamp, Signature=${signature}`;
  return headers.authorization === wanted ? undefined : refuse(401, 'bad signature');
}

function policyFor({ query }: CloudRequest, { control, updateOffers, store }: Cloud): UpdatePolicy {
  const text = (name: string) => query.get(name) ?? '';
  const now = store.clock.now();
  const profile = Object.values(profileMapping).find(({ env }) => env === text('env'));
  const { document } = updateOffers;
  const decision = decide(
    document,
    {
      product: text('product'),
      client: text('clientId'),
      businessEnv: text('env'),
      distributionChannel: text('channel'),
      platform: text('platform'),
      arch: text('arch'),
      buildTrack: profile?.buildTrack ?? '',
      installationVersion: text('version'),
      deviceId: text('deviceId'),
      mode: text('mode') as OfferRequest['mode'],
      currentBuildRunId: text('currentBuildRunId'),
    },
    now,
  );
  const common = { contractVersion: 1, serverTime: now, disabled: false, minVersion: '0.0.0', expireAt: 0 };
  if (decision.decision !== 'update') {
    const none = { latestVersion: text('version'), downloadUrl: '', rollout: 0, forceUpdate: false };
    return { ...common, ...none, ...control.updatePolicy };
  }
  const { target, mandatory } = decision.offer;
  return {
    ...common,
    latestVersion: target.installationVersion,
    downloadUrl: target.downloadUrl,
    updateManifestUrl: target.manifestUrl,
    packageSha256: target.sha256,
    releaseNotes: updateOffers.releaseNotesOf(target.installationVersion),
    forceUpdate: mandatory,
    rollout: 100,
    ...control.updatePolicy,
  };
}
