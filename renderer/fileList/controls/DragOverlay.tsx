import { translate } from '../../foundation/i18n/i18n';
import { KitIcon } from '../../kit';
import './DragOverlay.css';

interface DragOverlayProps {
  visible: boolean;
  /** Where the files go: by default into the open folder. */
  hint?: string | boolean;
}

/** Covers the list, which has to be positioned, while files from outside are dragged over it. */
export const DragOverlay = ({ visible, hint = true }: DragOverlayProps) =>
  visible && (
    <div className="drag-overlay">
      <KitIcon id="upload" size={32} />
      <strong>{translate('上传文件')}</strong>
      {hint && <span>{hint === true ? translate('拖拽上传至当前文件夹') : hint}</span>}
    </div>
  );
