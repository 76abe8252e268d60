import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { VersionIdentity } from '../../common/updatePolicy';
import { createVersionServiceBundle } from './createVersionServiceBundle';

const identity: VersionIdentity = {
  product: 'harbel',
  version: '1.0.0.96',
  channel: 'stable',
  env: 'PRODUCTION',
  buildId: 'dev',
  clientId: 'official',
  appId: 'app',
  platform: 'win',
  arch: 'x64',
};

function bundleWith(rest: (call: { url: string }) => Promise<unknown>) {
  const kept = new Map<string, string>();
  const told: string[] = [];
  const bundle = createVersionServiceBundle({
    requestService: { rest } as never,
    versionIdentity: identity,
    deviceIdProvider: { getDeviceId: () => 'device' },
    platform: {
      storage: {
        getString: key => kept.get(key),
        setString: (key, value) => kept.set(key, value),
        removeKey: key => kept.delete(key),
      },
    },
    getCredential: async () => ({ uid: '7' }),
    dispatch: ((action: { type: string }) => told.push(action.type)) as never,
    apiBaseUrl: '/update-service',
    appKey: 'key',
  });
  return { ...bundle, told };
}

beforeEach(() => vi.useFakeTimers({ toFake: ['setTimeout', 'Date'] }));
afterEach(() => vi.useRealTimers());

test('a page gets the policy at a signed address, and keeps it', async () => {
  const calls: { url: string; headers?: object }[] = [];
  const policy = {
    disabled: false,
    latestVersion: '1.0.0.97',
    rollout: 100,
    minVersion: '0.0.0',
    expireAt: 0,
  };
  const { guard, policyService, told } = bundleWith(async call => {
    calls.push(call);
    return policy;
  });
  expect(await guard.execute({ allowCachedPolicy: false })).toMatchObject({ kind: 'rollout' });
  expect(calls[0]!.url).toBe(
    '/update-service/client/version/policy?product=harbel&version=1.0.0.96&channel=stable&env=PRODUCTION' +
      '&clientId=official&deviceId=device&platform=win&arch=x64&kind=update&mode=check&currentBuildRunId=dev&accountId=7',
  );
  expect(calls[0]!.headers).toHaveProperty('Authorization');
  expect(policyService.readCachedPolicy()).toMatchObject({ policy });
  expect(told).toEqual(['version/policyLoadStarted', 'version/policyLoadSucceeded']);
});

test('a report is tried six times, each after a longer wait', async () => {
  for (const { failures, waitedMs, ends } of [
    { failures: 3, waitedMs: 7000, ends: 'version/reportSucceeded' },
    { failures: 9, waitedMs: 31_000, ends: 'version/reportFailed' },
  ]) {
    let left = failures;
    const { reporter, told } = bundleWith(async () => {
      if (left-- > 0) throw new Error('offline');
    });
    vi.spyOn(console, 'warn').mockImplementation(() => {});
    const began = Date.now();
    let isDone = false;
    void reporter.reportOnce().then(() => {
      isDone = true;
    });
    // Signatures are made beside the script, in real time.
    while (!isDone) {
      await new Promise(setImmediate);
      vi.advanceTimersToNextTimer();
    }
    expect([Date.now() - began, told.at(-1)]).toEqual([waitedMs, ends]);
  }
});
