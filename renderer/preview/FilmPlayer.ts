import type { DiskItem } from '../../common/diskItem';
import type { DiskPreviewService } from '../drive/services/DiskPreviewService';
import { createServiceToken } from '../foundation/container/ServiceContainer';
import { messageOf } from '../foundation/errors';
import { translate } from '../foundation/i18n/i18n';
import type { PlatformAdapter } from '../foundation/platform/PlatformAdapter';
import { showFailure } from '../kit/message/feedbackToast';
import type { NativeOpenService } from '../transfer/nativeEdit/NativeOpenService';

export const filmPlayerToken = createServiceToken<FilmPlayer>('FilmPlayer');

interface FilmPlayerNeeds {
  previewService: Pick<DiskPreviewService, 'getVideoPlayOptions'>;
  nativeOpen: NativeOpenService;
  platform: Pick<PlatformAdapter, 'auth' | 'player'>;
  vipType(): number;
}

/** Plays films of the drive in a window of their own: of several the one that was asked for last. */
export class FilmPlayer {
  /** The key of the film that will be shown next. */
  private next?: string;
  readonly dispose: () => void;

  constructor(private readonly needs: FilmPlayerNeeds) {
    this.dispose = needs.platform.player.onEvent(event => {
      if (event.type === 'error') tell(Object.assign(new Error(event.data), { code: event.code }));
    });
  }

  /** Comes back when the film is shown, or won't be. What goes wrong is told, now and later. */
  async play(item: DiskItem): Promise<void> {
    const { nativeOpen, platform } = this.needs;
    if (this.next) void nativeOpen.cancelOpen(this.next);
    this.next = item.key;
    const request = nativeOpen.beginOpenRequest(item.key);
    request.addEventListener('abort', () => void platform.player.close());
    try {
      await this.show(item, request);
    } catch (error) {
      if (!request.aborted) tell(error);
    }
    if (!request.aborted) this.next = undefined;
    nativeOpen.finishOpenRequest(item.key, request);
  }

  private async show(item: DiskItem, request: AbortSignal): Promise<void> {
    const { previewService, platform, vipType } = this.needs;
    const { auth, player } = platform;
    const started = player.prelaunch();
    const uin = Number((await auth.getCredential())?.uid) || 0;
    const options = await previewService.getVideoPlayOptions(item, uin);
    await started;
    if (request.aborted) return;
    const answer = await player.play({ ...options, viptype: vipType() });
    if (!answer.success) throw Object.assign(new Error(answer.error), { code: answer.code });
  }
}

const tell = (error: unknown) =>
  showFailure(translate('视频播放失败：{{message}}', { message: messageOf(error) || translate('未知错误') }));
