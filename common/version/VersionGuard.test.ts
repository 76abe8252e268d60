import { expect, test } from 'vitest';
import type { UpdatePolicy } from '../updatePolicy';
import { VersionGuard } from './VersionGuard';

const policy: UpdatePolicy = {
  contractVersion: 1,
  serverTime: 1000,
  disabled: false,
  minVersion: '0.0.0',
  forceUpdate: false,
  expireAt: 0,
  latestVersion: '6.1.0.97',
  downloadUrl: 'https://a.example',
  rollout: 50,
};
const dayMs = 24 * 60 * 60 * 1000;

const guardOf = ({ fetched, savedDaysAgo }: { fetched?: UpdatePolicy; savedDaysAgo?: number }) =>
  new VersionGuard({
    fetchPolicy: async () => {
      if (!fetched) throw new Error('unreachable');
      return fetched;
    },
    readCachedPolicy: () =>
      savedDaysAgo === undefined ? undefined : { policy, savedAt: Date.now() - savedDaysAgo * dayMs },
    versionIdentity: { version: '6.1.0.96', env: 'PRODUCTION' },
  });

test('the policy says what becomes of a version', async () => {
  for (const { changes, kind, skippable } of [
    { changes: {}, kind: 'rollout', skippable: true },
    { changes: { disabled: true, latestVersion: '1.0.0' }, kind: 'disabled' },
    { changes: { latestVersion: '6.1.0', forceUpdate: true, expireAt: 1 }, kind: 'normal' },
    { changes: { latestVersion: 'new' }, kind: 'normal' },
    { changes: { minVersion: '6.1.0.97' }, kind: 'forceUpdate', skippable: false },
    { changes: { minVersion: 'all' }, kind: 'rollout', skippable: true },
    { changes: { expireAt: 1000 }, kind: 'rollout', skippable: true },
    { changes: { expireAt: 999 }, kind: 'expire', skippable: false },
    { changes: { forceUpdate: true }, kind: 'forceUpdate', skippable: false },
    { changes: { rollout: 0 }, kind: 'normal' },
  ]) {
    const decision = await guardOf({ fetched: { ...policy, ...changes } }).execute({
      allowCachedPolicy: false,
    });
    expect(decision, JSON.stringify(changes)).toMatchObject({
      kind,
      ...(skippable !== undefined && { skippable }),
    });
  }
});

test('without the service the last policy holds for a week', async () => {
  for (const { savedDaysAgo, kind } of [
    { kind: 'normal' },
    { savedDaysAgo: 6, kind: 'rollout' },
    { savedDaysAgo: 8, kind: 'expire' },
  ]) {
    expect(await guardOf({ savedDaysAgo }).execute({ allowCachedPolicy: true })).toMatchObject({ kind });
  }
  await expect(guardOf({ savedDaysAgo: 1 }).execute({ allowCachedPolicy: false })).rejects.toThrow(
    'unreachable',
  );
});
