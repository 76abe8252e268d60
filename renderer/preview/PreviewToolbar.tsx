import { translate } from '../foundation/i18n/i18n';
import { IconButton } from '../kit';
import './PreviewToolbar.css';

interface PreviewToolbarProps {
  scale: number;
  hasPrev: boolean;
  hasNext: boolean;
  onPrev: () => void;
  onNext: () => void;
  onZoomIn: () => void;
  onZoomOut: () => void;
  onRotateLeft: () => void;
  onReset: () => void;
}

export const PreviewToolbar = ({ scale, hasPrev, hasNext, ...on }: PreviewToolbarProps) => (
  <div className="preview-toolbar">
    <IconButton icon="chevron-left" label={translate('上一张')} disabled={!hasPrev} onClick={on.onPrev} />
    <IconButton icon="zoom-out" label={translate('缩小')} onClick={on.onZoomOut} />
    <span className="preview-toolbar__scale">{`${Math.round(scale * 100)}%`}</span>
    <IconButton icon="zoom-in" label={translate('放大')} onClick={on.onZoomIn} />
    <IconButton icon="rotate-left" label={translate('向左旋转')} onClick={on.onRotateLeft} />
    <IconButton icon="fullscreen" label={translate('重置')} onClick={on.onReset} />
    <IconButton icon="chevron-right" label={translate('下一张')} disabled={!hasNext} onClick={on.onNext} />
  </div>
);
