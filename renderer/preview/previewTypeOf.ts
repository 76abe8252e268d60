import type { DiskItem } from '../../common/diskItem';
import { extOfItem } from '../fileList/kinds/fileKinds';
import { isOnlineDoc } from '../foundation/helpers/fileTypes';

const endings = {
  image: 'pic jpg jpeg gif png bmp heic webp svg',
  video: 'video swf dat mov mp4 3gp avi wma rmvb wmf mpg rm asf mpeg mkv wmv flv f4a webm',
  document: 'pdf txt',
  office: 'xls xlsx doc docx ppt pptx',
  compress: 'rar zip 7z',
  text: `json md xml log ini css js java py php c cpp h cs html htm proto yaml yml toml sh bat sql ts tsx jsx go rs rb
    swift kt scala lua r pl conf cfg properties env gitignore dockerfile`,
};

export type PreviewType = keyof typeof endings | 'valdrenDoc' | 'none';

const types = new Map(
  Object.entries(endings).flatMap(([type, all]) =>
    all.split(/\s+/).map(ending => [ending, type as PreviewType]),
  ),
);

/** In bytes; a longer text takes too long to come. */
const longestText = 10 * 1024 * 1024;

/** How a file is shown. */
export function previewTypeOf(item: DiskItem): PreviewType {
  if (isOnlineDoc(item)) return 'valdrenDoc';
  const type = types.get(extOfItem(item) ?? '') ?? 'none';
  return type === 'text' && item.size > longestText ? 'none' : type;
}
