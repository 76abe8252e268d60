import { mkdtempSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, test } from 'vitest';
import { InstanceLock } from './instanceLock';

test('a client that stands still for a moment gets the arguments of a launch once', async () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'lock-'));
  const client = new InstanceLock(folder, console);
  expect(await client.take([])).toBe(true);
  let launches = 0;
  const standingStill = createServer({ allowHalfOpen: true }, connection => {
    launches++;
    setTimeout(() => connection.end('taken'), 1200);
  }).listen(path.join(folder, 'socket'));
  writeFileSync(path.join(folder, 'instance-socket'), path.join(folder, 'socket'));
  expect(await new InstanceLock(folder, console).take(['harbel://playVideo'])).toBe(false);
  expect(launches).toBe(1);
  standingStill.close();
  client.release();
});
