import { createContext, type ReactNode, useCallback, useRef } from 'react';
import { usePreview } from '../preview/usePreview';
import { PdfConvertDialog } from './PdfConvertDialog';
import { type PdfConvertOrder, usePdfConvert } from './usePdfConvert';

/** Starts a conversion. */
export const PdfConvertContext = createContext<(order: PdfConvertOrder) => void>(() => {});

/** Follows a conversion to its end, whatever page is shown meanwhile. */
export function PdfConvertHost({ children }: { children: ReactNode }) {
  const { previewFile, preview } = usePreview();
  const conversion = usePdfConvert({ onOpen: document => void previewFile(document) });
  const { startConvert } = conversion;
  const latest = useRef(startConvert);
  latest.current = startConvert;
  // Always the same, so that progress draws no page anew.
  const start = useCallback((order: PdfConvertOrder) => void latest.current(order), []);
  return (
    <PdfConvertContext value={start}>
      {children}
      <PdfConvertDialog {...conversion} />
      {preview}
    </PdfConvertContext>
  );
}
