import { useEffect, useEffectEvent, useRef } from 'react';
import type { DiskItem } from '../../common/diskItem';
import { translate } from '../foundation/i18n/i18n';
import { PreviewLayer, PreviewNotice } from './PreviewLayer';
import './DocumentPreviewPage.css';

interface DocumentPreviewPageProps {
  item: DiskItem;
  /** A page of the service that shows the document. */
  previewUrl: string;
  onClose: () => void;
}

export function DocumentPreviewPage({ item, previewUrl, onClose }: DocumentPreviewPageProps) {
  const frame = useRef<HTMLIFrameElement>(null);
  // Keys that are pressed in the frame stay there, but for what its page tells.
  const listen = useEffectEvent(({ source, data }: MessageEvent) => {
    if (source && source === frame.current?.contentWindow && data?.action === 'close') onClose();
  });
  useEffect(() => {
    const hear = (event: MessageEvent) => listen(event);
    addEventListener('message', hear);
    return () => removeEventListener('message', hear);
  }, []);
  return (
    <PreviewLayer title={item.name} onClose={onClose}>
      {previewUrl ? (
        // biome-ignore lint/a11y/useIframeTitle: a title would be a tooltip as well
        <iframe
          ref={frame}
          className="document-preview"
          aria-label={item.name}
          src={previewUrl}
          sandbox="allow-scripts allow-same-origin"
        />
      ) : (
        <PreviewNotice>{translate('暂无预览链接')}</PreviewNotice>
      )}
    </PreviewLayer>
  );
}
