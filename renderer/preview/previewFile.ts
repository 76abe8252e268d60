import { channels } from '../../bridge/channels';
import type { DiskItem } from '../../common/diskItem';
import type { DiskPreviewService } from '../drive/services/DiskPreviewService';
import type { PlatformAdapter } from '../foundation/platform/PlatformAdapter';
import { beaconFilePreview } from '../telemetry/usageBeacon';
import type { NativeOpenService } from '../transfer/nativeEdit/NativeOpenService';
import { openLocally } from './openLocally';
import { type PreviewType, previewTypeOf } from './previewTypeOf';

/** What shows a file. */
export type PreviewResult = { item: DiskItem } & (
  | { type: 'image' | 'text' | 'compress' }
  /** A page of the service, in a frame. */
  | { type: 'document'; previewUrl: string }
  /** The system's browser. */
  | { type: 'office' | 'valdrenDoc'; previewUrl: string }
  /** Another program of this machine. */
  | { type: 'nativeOpen' }
  /** Nothing can show it. */
  | { type: 'none' }
);

export interface PreviewNeeds {
  previewService: DiskPreviewService;
  nativeOpen: NativeOpenService;
  playFilm(item: DiskItem): void;
  platform: Pick<PlatformAdapter, 'ipc'>;
}

/** Opens a file where its kind is shown. */
export async function previewFile(item: DiskItem, needs: PreviewNeeds): Promise<PreviewResult> {
  const type = previewTypeOf(item);
  if (type !== 'none') beaconFilePreview(categories[type]);
  if (await openLocally(item, needs)) return { type: 'nativeOpen', item };

  const { previewService } = needs;
  switch (type) {
    case 'video':
      needs.playFilm(item);
      return { type: 'nativeOpen', item };
    case 'document':
      return { type, item, previewUrl: await documentPage(item, needs) };
    case 'office':
      return { type, item, previewUrl: previewService.getOfficePreviewUrl(item) };
    case 'valdrenDoc':
      return { type, item, previewUrl: await previewService.getValdrenDocUrl(item) };
    default:
      return { type, item };
  }
}

const categories: Record<Exclude<PreviewType, 'none'>, string> = {
  image: 'photo',
  video: 'video',
  document: 'document',
  office: 'document',
  valdrenDoc: 'document',
  text: 'document',
  compress: 'other',
};

/** The page's host shows it only to a browser that has the cookie. */
async function documentPage(item: DiskItem, { previewService, platform }: PreviewNeeds): Promise<string> {
  const info = await previewService.fetchDocPreviewInfo(item);
  const { previewUrl, cookieName: name, cookieValue: value, cookieDomain: domain } = info;
  if (name && value && domain) {
    const cookie = { url: `https://${domain}`, name, value, domain, secure: true } as const;
    await platform.ipc
      .invoke(channels.session.setCookie, { ...cookie, sameSite: 'no_restriction' })
      .catch(() => {});
  }
  return previewUrl;
}
