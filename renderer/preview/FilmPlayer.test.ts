import { configureStore } from '@reduxjs/toolkit';
import { expect, test } from 'vitest';
import type { DiskItem } from '../../common/diskItem';
import type { PlayVideoParams } from '../../common/playVideo';
import type { PlatformAdapter } from '../foundation/platform/PlatformAdapter';
import { NativeOpenService } from '../transfer/nativeEdit/NativeOpenService';
import { nativeOpenReducer } from '../transfer/nativeEdit/nativeOpenSlice';
import { FilmPlayer } from './FilmPlayer';

const film = (key: string) => ({ key, name: `${key}.mp4` }) as DiskItem;

/** The service says where a film lies when the test wants it to. */
function page() {
  const store = configureStore({ reducer: { nativeOpen: nativeOpenReducer } });
  const done: string[] = [];
  const platform = {
    auth: { getCredential: async () => null },
    nativeOpen: { cancel: async () => {} },
    player: {
      onEvent: () => () => {},
      prelaunch: async () => ({ success: true }),
      close: async () => void done.push('close'),
      play: async ({ fileid }: PlayVideoParams) => {
        done.push(`play ${fileid}`);
        return { success: true };
      },
    },
  } as unknown as PlatformAdapter;
  const nativeOpen = new NativeOpenService({ platform, dispatch: store.dispatch });
  const asked = new Map<string, () => void>();
  const getVideoPlayOptions = ({ key }: DiskItem) =>
    new Promise<PlayVideoParams>(resolve => asked.set(key, () => resolve({ fileid: key })));
  return {
    films: new FilmPlayer({
      previewService: { getVideoPlayOptions } as ConstructorParameters<
        typeof FilmPlayer
      >[0]['previewService'],
      nativeOpen,
      platform,
      vipType: () => 0,
    }),
    nativeOpen,
    done,
    answer: async (key: string) => {
      await expect.poll(() => asked.has(key)).toBe(true);
      asked.get(key)!();
    },
    shown: () => Object.keys(store.getState().nativeOpen.openingFiles),
  };
}

test('of films that are asked for together the last one plays, however late the service answers', async () => {
  const { films, done, answer, shown } = page();
  const all = ['a', 'b', 'c'].map(key => films.play(film(key)));
  expect(shown()).toEqual(['c']);
  for (const key of ['c', 'a', 'b']) await answer(key);
  await Promise.all(all);
  expect([done.filter(each => each !== 'close'), shown()]).toEqual([['play c'], []]);
});

test('a film that is canceled while it opens is not shown', async () => {
  const { films, nativeOpen, done, answer, shown } = page();
  const playing = films.play(film('a'));
  void nativeOpen.cancelOpen('a');
  expect(shown()).toEqual([]);
  await answer('a');
  await playing;
  expect(done).toEqual(['close']);
});
