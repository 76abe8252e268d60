import type { DiskItem } from '../../common/diskItem';
import type { DiskPreviewService } from '../drive/services/DiskPreviewService';
import type { PlatformAdapter } from '../foundation/platform/PlatformAdapter';

export interface PlayNeeds {
  previewService: DiskPreviewService;
  platform: Pick<PlatformAdapter, 'auth' | 'player'>;
  vipType: number;
}

/** Plays a film of the drive in a window of its own. Comes back when it is shown. */
export async function playVideo(item: DiskItem, { previewService, platform, vipType }: PlayNeeds) {
  const { auth, player } = platform;
  const started = player?.prelaunch();
  const uin = Number((await auth.getCredential())?.uid) || 0;
  const options = await previewService.getVideoPlayOptions(item, uin);
  await started;
  const answer = await player?.play({ ...options, viptype: vipType });
  if (answer?.success === false) throw Object.assign(new Error(answer.error), { code: answer.code });
}
