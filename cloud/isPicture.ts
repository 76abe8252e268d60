const pictures = /\.(jpe?g|png|gif|webp|svg|bmp|heic)$/i;

export const isPicture = (name: string): boolean => pictures.test(name);
