import { useEffect } from 'react';
import { translate } from '../../foundation/i18n/i18n';
import { useFrameLoad } from '../../foundation/page/useFrameLoad';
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
export const EmbeddedPageDialog = ({ address, label, onClose }: EmbeddedPageDialogProps) => (
  <ModalDialog open={address !== undefined} label={label} width={640} onClose={onClose}>
    {address !== undefined && <EmbeddedPage address={address} label={label} onClose={onClose} />}
  </ModalDialog>
);

function EmbeddedPage({ address, label, onClose }: EmbeddedPageDialogProps) {
  const { frame, state, attempt, onLoad, retry } = useFrameLoad();

  useEffect(() => {
    const hear = ({ data, source }: MessageEvent) => {
      // Any other page that knows this window could send the same words.
      if (source !== frame.current?.contentWindow) return;
      if (data?.action === 'close' || data?.action === 'send_succeed') onClose();
    };
    window.addEventListener('message', hear);
    return () => window.removeEventListener('message', hear);
  }, [onClose]);

  return (
    <>
      {state === 'loading' && (
        <div className="embedded-page__wait">
          <Loading size="large" delay={300} />
        </div>
      )}
      {state === 'failed' && (
        <div className="embedded-page embedded-page--failed">
          <LoadErrorState message={translate('网络异常，请稍后重试')} onRetry={retry} />
        </div>
      )}
      {/* biome-ignore lint/a11y/useIframeTitle: a title would be a tooltip as well */}
      <iframe
        key={attempt}
        ref={frame}
        className="embedded-page"
        aria-label={label}
        src={address}
        hidden={state === 'failed'}
        onLoad={onLoad}
        sandbox="allow-same-origin allow-scripts allow-forms allow-popups"
      />
    </>
  );
}
