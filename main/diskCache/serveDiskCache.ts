import { registerAlbumCacheHandlers } from './albumCacheHandlers';
import { registerDiskCacheHandlers } from './diskCacheHandlers';
import { registerPageCacheHandlers } from './pageCacheHandlers';

export function serveDiskCache(needs: Parameters<typeof registerDiskCacheHandlers>[0]): void {
  registerDiskCacheHandlers(needs);
  registerAlbumCacheHandlers(needs);
  registerPageCacheHandlers(needs);
}
