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

test('of a long list only the beginning waits, and what comes next is not kept waiting', () => {
  const asked: string[] = [];
  const images = new ImagePrefetch(address => {
    asked.push(address);
    return new Promise(() => {});
  });
  const giveUp = images.enqueue(Array.from({ length: 5000 }, (_, index) => `${index}`));
  for (const address of ['900', '900', '4000']) images.prefetch(address);
  expect(asked).toEqual(['0', '1', '900', '4000']);
  giveUp();
  for (const address of ['900', '800']) images.prefetch(address);
  expect(asked.slice(4)).toEqual(['800']);
});
