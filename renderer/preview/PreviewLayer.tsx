import { Dialog } from '@base-ui/react/dialog';
import { type ReactNode, useRef } from 'react';
import { translate } from '../foundation/i18n/i18n';
import { useBlockingOverlay } from '../foundation/page/blockingOverlay';
import { EllipsisText, IconButton } from '../kit';
import { useReturnFocus } from '../kit/useReturnFocus';
import './PreviewLayer.css';

interface PreviewLayerProps {
  title: string;
  /** Buttons beside the title. */
  tools?: ReactNode;
  children: ReactNode;
  onClose: () => void;
}

/** A dark page over the whole window, with one file on it. */
export function PreviewLayer({ title, tools, children, onClose }: PreviewLayerProps) {
  const popup = useRef<HTMLDivElement>(null);
  useReturnFocus(true, popup);
  useBlockingOverlay(true);
  return (
    <Dialog.Root open onOpenChange={open => open || onClose()}>
      <Dialog.Portal>
        <Dialog.Popup
          ref={popup}
          className="preview-layer"
          data-theme="dark"
          aria-modal
          aria-label={title}
          initialFocus={popup}
          finalFocus={false}
        >
          <header className="preview-layer__head">
            {/* Says the name of the next picture. */}
            <EllipsisText className="preview-layer__title" text={title} role="status" />
            {tools}
            <IconButton icon="close" label={translate('关闭')} onClick={onClose} />
          </header>
          {children}
        </Dialog.Popup>
      </Dialog.Portal>
    </Dialog.Root>
  );
}

/** What stands on it as long as there is nothing else. */
export const PreviewNotice = ({ children }: { children: ReactNode }) => (
  <div className="preview-layer__notice">{children}</div>
);
