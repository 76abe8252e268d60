/** What notes keep as it is. Whatever else the browser can read is drawn anew. */
export const pictureTypes = ['image/png', 'image/jpeg', 'image/webp', 'image/gif'];

const kilobyte = 1024;
/** Above these sizes a picture is drawn anew. It stands still afterwards, so a GIF may be larger. */
const sizeLimit = 512 * kilobyte;
const gifSizeLimit = 4096 * kilobyte;

const longestSide = 2048;
const drawnSizeLimit = 700 * kilobyte;

/** The address of a picture that holds the picture itself: notes have no place for files. */
export async function pictureAddress(file: Blob): Promise<string> {
  const limit = file.type === 'image/gif' ? gifSizeLimit : sizeLimit;
  const isKept = pictureTypes.includes(file.type) && file.size <= limit;
  return dataAddress(isKept ? file : await drawSmaller(file));
}

async function drawSmaller(file: Blob): Promise<Blob> {
  const picture = await createImageBitmap(file.type === 'image/svg+xml' ? await elementOf(file) : file);
  const scale = Math.min(1, longestSide / Math.max(picture.width, picture.height));
  const [width, height] = [picture.width, picture.height].map(side => Math.ceil(side * scale)) as [
    number,
    number,
  ];
  const canvas = new OffscreenCanvas(width, height);
  const pen = canvas.getContext('2d')!;
  pen.fillStyle = 'white';
  pen.fillRect(0, 0, width, height);
  pen.imageSmoothingQuality = 'high';
  pen.drawImage(picture, 0, 0, width, height);
  picture.close();
  let drawn = file;
  for (const quality of [0.85, 0.6, 0.3]) {
    drawn = await canvas.convertToBlob({ type: 'image/jpeg', quality });
    if (drawn.size <= drawnSizeLimit) break;
  }
  return drawn;
}

/** The only form in which the browser draws vectors elsewhere. */
async function elementOf(file: Blob): Promise<HTMLImageElement> {
  const picture = new Image();
  picture.src = await dataAddress(file);
  await picture.decode();
  return picture;
}

function dataAddress(file: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(reader.result as string);
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(file);
  });
}
