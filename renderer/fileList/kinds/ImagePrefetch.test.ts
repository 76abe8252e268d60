import { expect, test } from 'vitest';
import { ImagePrefetch } from './ImagePrefetch';

test('pictures are loaded once, and those of the queue two at a time', async () => {
  const asked: string[] = [];
  const endings = new Map<string, () => void>();
  const images = new ImagePrefetch(address => {
    asked.push(address);
    return new Promise(resolve => endings.set(address, resolve));
  });
  images.prefetch('next');
  images.prefetch('next');
  images.prefetch('');
  images.enqueue(['next', 'a', 'b', undefined, 'c', 'a']);
  expect(asked).toEqual(['next', 'a', 'b']);
  endings.get('b')!();
  await expect.poll(() => asked).toEqual(['next', 'a', 'b', 'c']);

  for (let index = 0; index < 1000; index += 1) images.prefetch(`${index}`);
  images.prefetch('999');
  images.prefetch('next');
  expect(asked.slice(-2)).toEqual(['999', 'next']);
});
