import sharp, { type Sharp } from 'sharp';

// No SVG drawing is read here: it can show other people's files that lie beside it, and drawing it can take hours.
sharp.block({ operation: ['VipsForeignLoadSvgFile'] });

/** A photo on the disk or in memory. */
export const openPicture = (photo: string | Buffer): Sharp => sharp(photo);
