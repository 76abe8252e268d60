import type { DiskItem } from '../../common/diskItem';
import { extOfItem } from '../fileList/kinds/fileKinds';

const endings = {
  video: 'video swf dat mov mp4 3gp avi wma rmvb wmf mpg rm asf mpeg mkv wmv flv f4a webm'.split(' '),
};

export type PreviewType = keyof typeof endings | 'none';

/** How a file is shown. */
export function previewTypeOf(item: DiskItem): PreviewType {
  const ending = extOfItem(item);
  return ending !== undefined && endings.video.includes(ending) ? 'video' : 'none';
}
