import { useEffect, useRef, useState } from 'react';
import { translate } from '../../foundation/i18n/i18n';
import { usePlatform } from '../../foundation/platform/usePlatform';
import { LoadErrorState } from '../LoadErrorState';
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
  const host = usePlatform().window;
  const frame = useRef<HTMLIFrameElement>(null);
  const [state, setState] = useState<'loading' | 'shown' | 'failed'>('loading');
  const open = address !== undefined;

  useEffect(() => {
    if (!open) return;
    const hear = ({ data, source }: MessageEvent) => {
      // Any other page that knows this window could send the same words.
      if (source !== frame.current?.contentWindow) return;
      if (data?.action === 'close' || data?.action === 'send_succeed') onClose();
    };
    window.addEventListener('message', hear);
    // A frame tells its page of every load, and never whether it went well.
    const stop = host.on('frame-failed', () => setState('failed'));
    return () => {
      window.removeEventListener('message', hear);
      stop();
      setState('loading');
    };
  }, [open, onClose, host]);

  return (
    <ModalDialog open={open} label={label} width={640} onClose={onClose}>
      {state === 'loading' && (
        <div className="embedded-page__wait">
          <Loading size="large" delay={300} />
        </div>
      )}
      {state === 'failed' ? (
        <div className="embedded-page embedded-page--failed">
          <LoadErrorState message={translate('网络异常，请稍后重试')} onRetry={() => setState('loading')} />
        </div>
      ) : (
        // biome-ignore lint/a11y/useIframeTitle: a title would be a tooltip as well
        <iframe
          ref={frame}
          className="embedded-page"
          aria-label={label}
          src={address}
          onLoad={() => setState(now => (now === 'failed' ? now : 'shown'))}
          sandbox="allow-same-origin allow-scripts allow-forms allow-popups"
        />
      )}
    </ModalDialog>
  );
}
