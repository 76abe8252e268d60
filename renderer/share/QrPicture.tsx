import { useEffect, useState } from 'react';

interface QrPictureProps {
  /** What it says to a camera. */
  address: string;
  alt: string;
  /** Of each side, in pixels. */
  size: number;
}

/** Its place stays empty until it is drawn. */
export function QrPicture({ address, alt, size }: QrPictureProps) {
  const [picture, setPicture] = useState<string>();
  useEffect(() => {
    let isCurrent = true;
    const draw = async () => {
      // Few dialogs get here.
      const { renderSVG } = await import('uqr');
      const drawing = renderSVG(address, { border: 1 });
      if (isCurrent) setPicture(`data:image/svg+xml,${encodeURIComponent(drawing)}`);
    };
    setPicture(undefined);
    draw().catch(error => console.warn('[QrPicture] nothing to show:', error));
    return () => {
      isCurrent = false;
    };
  }, [address]);
  return picture ? (
    <img src={picture} alt={alt} width={size} height={size} draggable={false} />
  ) : (
    <div style={{ width: size, height: size }} />
  );
}
