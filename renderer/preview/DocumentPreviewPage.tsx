import { useEffect, useEffectEvent } from 'react';
import type { DiskItem } from '../../common/diskItem';
import { translate } from '../foundation/i18n/i18n';
import { useFrameLoad } from '../foundation/page/useFrameLoad';
import { LoadErrorState } from '../kit';
import { PreviewLayer, PreviewNotice } from './PreviewLayer';
import './DocumentPreviewPage.css';

interface DocumentPreviewPageProps {
  item: DiskItem;
  /** A page of the service that shows the document. */
  previewUrl: string;
  onClose: () => void;
}

export function DocumentPreviewPage({ item, previewUrl, onClose }: DocumentPreviewPageProps) {
  const { frame, state, attempt, onLoad, retry } = useFrameLoad();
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
      {!previewUrl && <PreviewNotice>{translate('暂无预览链接')}</PreviewNotice>}
      {state === 'failed' && (
        <PreviewNotice>
          <LoadErrorState message={translate('网络异常，请稍后重试')} onRetry={retry} />
        </PreviewNotice>
      )}
      {previewUrl && (
        // biome-ignore lint/a11y/useIframeTitle: a title would be a tooltip as well
        <iframe
          key={attempt}
          ref={frame}
          className="document-preview"
          aria-label={item.name}
          src={previewUrl}
          hidden={state === 'failed'}
          onLoad={onLoad}
          sandbox="allow-scripts allow-same-origin"
        />
      )}
    </PreviewLayer>
  );
}
