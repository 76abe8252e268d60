import { useEffect, useRef } from 'react';
import { translate } from '../../foundation/i18n/i18n';
import { ModalDialog } from '../../kit';
import './EmbeddedPageDialog.css';

interface EmbeddedPageDialogProps {
  /** Nothing is shown without one. */
  address?: string;
  onClose: () => void;
}

/** A page of the web site inside the client. It can ask to be closed, and is when its form was sent. */
export function EmbeddedPageDialog({ address, onClose }: EmbeddedPageDialogProps) {
  const frame = useRef<HTMLIFrameElement>(null);
  const open = address !== undefined;

  useEffect(() => {
    if (!open) return;
    const hear = ({ data, source }: MessageEvent) => {
      // Any other page that knows this window could send the same words.
      if (source !== frame.current?.contentWindow) return;
      if (data?.action === 'close' || data?.action === 'send_succeed') onClose();
    };
    window.addEventListener('message', hear);
    return () => window.removeEventListener('message', hear);
  }, [open, onClose]);

  return (
    <ModalDialog open={open} label={translate('内嵌页面')} width={640} onClose={onClose}>
      {/* biome-ignore lint/a11y/useIframeTitle: a title would be a tooltip as well */}
      <iframe
        ref={frame}
        className="embedded-page"
        aria-label={translate('内嵌页面')}
        src={address}
        sandbox="allow-same-origin allow-scripts allow-forms allow-popups"
      />
    </ModalDialog>
  );
}
