import { on } from 'node:events';
import { startThread } from '../../engine/startThread';
import type { Archive, Extraction, StoredEntry } from './Archive';

/** What the thread is to do: to list the archive, or to unpack some of it. */
export interface RarOrder {
  file: string;
  extraction?: Omit<Extraction, 'signal'>;
}

/** A list, then the places of what is unpacked, one by one; at the end, why it failed if it did. */
export type RarNews = { entries: StoredEntry[] } | { place: number } | { end: string };

/** The reader of this format blocks its thread, so each archive gets one of its own. */
export async function openRar(file: string): Promise<Archive> {
  for await (const news of follow({ file })) {
    if (!('entries' in news)) continue;
    return {
      entries: news.entries,
      async *extract({ signal, ...extraction }: Extraction) {
        for await (const news of follow({ file, extraction }, signal)) if ('place' in news) yield news.place;
      },
    };
  }
  throw new Error('The archive has no list.');
}

async function* follow(order: RarOrder, signal?: AbortSignal): AsyncGenerator<RarNews> {
  const thread = startThread(new URL('./rarWorker.ts', import.meta.url));
  try {
    thread.postMessage(order);
    for await (const [news] of on(thread, 'message', { signal }) as AsyncIterable<[RarNews]>) {
      if ('end' in news) {
        if (news.end) throw new Error(news.end);
        return;
      }
      yield news;
    }
  } finally {
    await thread.terminate();
  }
}
