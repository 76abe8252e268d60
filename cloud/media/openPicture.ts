import sharp, { type Sharp } from 'sharp';

// A drawing can show others' files that lie beside it, and take hours. So none is read here, whatever it looks like.
sharp.block({ operation: ['VipsForeignLoadSvgFile'] });

/** A photo on the disk or in memory. */
export const openPicture = (photo: string | Buffer): Sharp => sharp(photo);
