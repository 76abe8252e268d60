import { batchesOf, runBatches } from '../../drive/services/batches';
import { createServiceToken } from '../../foundation/container/ServiceContainer';
import { translate } from '../../foundation/i18n/i18n';
import { createLogger } from '../../foundation/log';
import { isOfflineError } from '../../foundation/network/useAsyncAction';
import { showToast } from '../../kit/message/feedbackToast';
import type { TransferService } from '../../transfer/service/TransferService';
import type { PhotoId } from '../records';
import type { AlbumService } from './AlbumService';

const log = createLogger('album-upload');

/** In milliseconds: photos that arrive one soon after the other join their album together. */
const gatherFor = 2000;

/** New photos are in no album. */
const ungrouped = 0;

const partSize = 50;

interface Arrivals {
  /** They have yet to join the album. */
  photos: PhotoId[];
  joined: number;
  /** Photos that got other names in their folder, since theirs were taken. They stay outside. */
  renamed: number;
}

interface UploadedPhotosNeeds {
  album: Pick<AlbumService, 'movePhotosToGroup'>;
  transfers: Pick<TransferService, 'underWay'>;
}

export const uploadedPhotosToken = createServiceToken<UploadedPhotos>('UploadedPhotos');

/** Puts photos that were uploaded into an album there as they arrive, and says how many there are once all have. */
export class UploadedPhotos {
  private readonly albums = new Map<number, Arrivals>();
  private timer?: ReturnType<typeof setTimeout>;

  constructor(private readonly needs: UploadedPhotosNeeds) {}

  add(albumId: number, photo: PhotoId, isRenamed: boolean): void {
    const arrivals = this.albums.get(albumId) ?? { photos: [], joined: 0, renamed: 0 };
    this.albums.set(albumId, arrivals);
    if (isRenamed) arrivals.renamed += 1;
    else arrivals.photos.push(photo);
    this.timer ??= setTimeout(this.look, gatherFor);
  }

  /** Also when the page goes: the next one only hears of photos that arrive later. */
  async join(): Promise<void> {
    await Promise.all(
      Array.from(this.albums, ([albumId, arrivals]) => this.moveUploadedPhotosIntoGroup(albumId, arrivals)),
    );
  }

  dispose(): void {
    clearTimeout(this.timer);
    this.albums.clear();
  }

  private readonly look = async (): Promise<void> => {
    await this.join();
    const awaited = new Set(this.needs.transfers.underWay.map(({ albumId }) => albumId));
    for (const [albumId, { photos, joined: n, renamed: missing }] of this.albums) {
      if (photos.length || awaited.has(albumId)) continue;
      this.albums.delete(albumId);
      if (missing)
        showToast(translate('已把 {{n}} 张照片加入当前相册，{{missing}} 张因同名冲突未加入', { n, missing }));
      else if (n) showToast(translate('已把 {{n}} 张照片加入当前相册', { n }));
    }
    this.timer = this.albums.size ? setTimeout(this.look, gatherFor) : undefined;
  };

  private async moveUploadedPhotosIntoGroup(
    albumId: number,
    arrivals: Arrivals,
    photos = arrivals.photos.splice(0),
  ): Promise<void> {
    if (!photos.length) return;
    try {
      await this.needs.album.movePhotosToGroup(ungrouped, albumId, photos);
      arrivals.joined += photos.length;
      log.info(`已加入分组 ${albumId}：${photos.length} 张`);
    } catch (error) {
      log.warn('加入分组收尾失败：', error);
      if (error instanceof Error && isOfflineError(error.cause)) arrivals.photos.push(...photos);
      // The service moves all photos or none, and one that was uploaded before may be in an album already. Of many, first
      // the parts are found in which there is such a photo.
      else if (photos.length > 1)
        await runBatches(batchesOf(photos, photos.length > partSize ? partSize : 1), part =>
          this.moveUploadedPhotosIntoGroup(albumId, arrivals, part),
        );
    }
  }
}
