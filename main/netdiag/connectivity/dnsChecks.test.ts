import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { startNameServer } from '../../../cloud/outside/nameServer';
import type { CheckContext } from './check';
import { checkPublicDns } from './dnsChecks';

/** Other name servers lead to this one, and it answers there. */
const ours = '127.0.0.1';

test.each([
  { found: { systemIps: [ours] }, outcome: { state: 'ok' } },
  {
    found: { systemIps: [ours], dnsMs: 3000 },
    outcome: { state: 'warn', isCause: true, summary: expect.stringContaining('慢得多（3000 ms') },
  },
  {
    found: { systemIps: [] },
    outcome: { state: 'fail', isCause: true, summary: '系统 DNS 解析失败，公共 DNS 可正常解析' },
  },
  {
    found: { systemIps: ['127.0.0.2'] },
    outcome: { state: 'fail', isCause: true, suggestion: expect.stringContaining('DNS 可能被劫持') },
  },
  {
    found: { systemIps: ['127.0.0.2'], isOverridden: true },
    outcome: { state: 'fail', isCause: true, suggestion: expect.stringContaining('删除 hosts 文件') },
  },
])('what other name servers say tells how good the own one is: $found', async ({ found, outcome }) => {
  const server = createServer().listen(0, ours);
  onTestFinished(() => void server.close());
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  onTestFinished(startNameServer(port));
  const publicResolvers = [`${ours}:${port}`, `${ours}:${port}`];
  const context = {
    target: new URL(`http://www.harbel.localhost:${port}`),
    config: { netdiag: { publicResolvers } },
    found: { dnsMs: 0, isOverridden: false, ...found },
  };
  // The name server takes a moment to open.
  await expect.poll(() => checkPublicDns(context as unknown as CheckContext)).toMatchObject(outcome);
});
