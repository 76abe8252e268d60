import { expect, test } from 'vitest';
import { channels } from '../../bridge/channels';
import type { ShellPage } from '../../shell/types';
import { BridgeRegistry } from './registry';

const page = {} as ShellPage;

test('an operation that nobody serves never leaves a page waiting', async () => {
  const registry = new BridgeRegistry();
  await expect(registry.request(page, channels.fs.readDir, ['/'])).rejects.toThrow(
    'No handler for fs.readDir',
  );
  expect(registry.sync(page, channels.storage.get, ['a'])).toBeNull();
  registry.send(page, channels.storage.set, []);
});

test('a call of another kind than the operation does not reach its handler', async () => {
  const registry = new BridgeRegistry();
  registry.answerSync(channels.version.getDeviceId, () => 'device');
  await expect(registry.request(page, channels.version.getDeviceId, [])).rejects.toThrow('No handler');
});

test('a failing handler fails its request, and leaves synchronous reads and sends alone', async () => {
  const registry = new BridgeRegistry();
  const fail = () => {
    throw new Error('broken');
  };
  registry.handle(channels.fs.readDir, fail);
  registry.answerSync(channels.storage.get, fail);
  registry.listen(channels.storage.remove, fail);
  registry.listen(channels.tab.close, async () => fail());
  await expect(registry.request(page, channels.fs.readDir, ['/'])).rejects.toThrow('broken');
  expect(registry.sync(page, channels.storage.get, ['a'])).toBeNull();
  registry.send(page, channels.storage.remove, ['a']);
  registry.send(page, channels.tab.close, ['a']);
});

test('an operation has one handler, and another only after the first has stopped', () => {
  const registry = new BridgeRegistry();
  const stopFirst = registry.answerSync(channels.storage.get, () => 'first');
  expect(() => registry.answerSync(channels.storage.get, () => 'second')).toThrow(
    'storage.get has a handler',
  );
  stopFirst();
  registry.answerSync(channels.storage.get, () => 'second');
  stopFirst();
  expect(registry.sync(page, channels.storage.get, ['a'])).toBe('second');
});
