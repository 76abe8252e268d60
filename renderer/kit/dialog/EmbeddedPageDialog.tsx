import { useEffect, useRef, useState } from 'react';
import { Loading } from '../Loading';
import { ModalDialog } from './ModalDialog';
import './EmbeddedPageDialog.css';

interface EmbeddedPageDialogProps {
  /** Nothing is shown without one. */
  address?: string;
  label: string;
  onClose: () => void;
}

/** A page of the web site inside the client. It can ask to be closed, and is when its form was sent. */
export function EmbeddedPageDialog({ address, label, onClose }: EmbeddedPageDialogProps) {
  const frame = useRef<HTMLIFrameElement>(null);
  const [shownAddress, setShownAddress] = useState<string>();
  const open = address !== undefined;

  useEffect(() => {
    if (!open) return;
    const hear = ({ data, source }: MessageEvent) => {
      // Any other page that knows this window could send the same words.
      if (source !== frame.current?.contentWindow) return;
      if (data?.action === 'close' || data?.action === 'send_succeed') onClose();
    };
    window.addEventListener('message', hear);
    return () => {
      window.removeEventListener('message', hear);
      setShownAddress(undefined);
    };
  }, [open, onClose]);

  return (
    <ModalDialog open={open} label={label} width={640} onClose={onClose}>
      {open && shownAddress !== address && (
        <div className="embedded-page__wait">
          <Loading size="large" delay={300} />
        </div>
      )}
      {/* biome-ignore lint/a11y/useIframeTitle: a title would be a tooltip as well */}
      <iframe
        ref={frame}
        className="embedded-page"
        aria-label={label}
        src={address}
        onLoad={() => setShownAddress(address)}
        sandbox="allow-same-origin allow-scripts allow-forms allow-popups"
      />
    </ModalDialog>
  );
}
