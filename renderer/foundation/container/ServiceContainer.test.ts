import { expect, test, vi } from 'vitest';
import { createServiceContainer, createServiceToken } from './ServiceContainer';

const disk = createServiceToken<{ dispose?(): void }>('Disk');
const links = createServiceToken<object>('Links');

test('a service is made once, and anew after a reset', async () => {
  const container = createServiceContainer();
  const dispose = vi.fn();
  container.register(disk, () => ({ dispose }));
  container.register(links, () => ({}));
  const first = container.resolve(disk);
  const other = container.resolve(links);
  expect(container.resolve(disk)).toBe(first);

  await container.resetInstances();
  expect(dispose).toHaveBeenCalledOnce();
  expect(container.resolve(disk)).not.toBe(first);
  expect(container.resolve(links)).not.toBe(other);
});

test('a service that fails to stop does not keep the others from stopping', async () => {
  const container = createServiceContainer();
  const dispose = vi.fn();
  const complaint = vi.spyOn(console, 'error').mockImplementation(() => {});
  container.register(links, () => ({
    dispose() {
      throw new Error('stuck');
    },
  }));
  container.register(disk, () => ({ dispose }));
  container.resolve(links);
  container.resolve(disk);

  await container.dispose();
  expect(dispose).toHaveBeenCalledOnce();
  expect(complaint).toHaveBeenCalledOnce();
  expect(container.has(disk)).toBe(false);
});

test('misuse is told by the names of the services', () => {
  const container = createServiceContainer();
  expect(() => container.resolve(disk)).toThrow('token "Disk" 未注册。');
  container.register(disk, made => made.resolve(links));
  container.register(links, made => made.resolve(disk));
  expect(() => container.register(disk, () => ({}))).toThrow('token "Disk" 已经注册。');
  expect(() => container.resolve(disk)).toThrow('"Disk" → "Links" → "Disk"');

  // The failure leaves nothing behind.
  container.override(links, () => ({}));
  expect(container.resolve(disk)).toBe(container.resolve(links));
});
