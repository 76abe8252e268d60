import type { Sharp } from 'sharp';
import type { PictureSize } from './scalePicture';

export const toWebp = (source: Sharp, size: PictureSize): Promise<Buffer> =>
  source
    .resize(size, size, { fit: 'inside', withoutEnlargement: size > 256 })
    .webp({ quality: 80 })
    .toBuffer();
