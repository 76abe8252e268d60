import { translate } from '../../foundation/i18n/i18n';
import { KitIcon } from '../../kit';
import './DragOverlay.css';

/**
 * Covers the list, which has to be positioned, while files from outside are dragged over it. The hint says that they go
 * into the open folder.
 */
export const DragOverlay = ({ visible, hint = true }: { visible: boolean; hint?: boolean }) =>
  visible && (
    <div className="drag-overlay">
      <KitIcon id="upload" size={32} />
      <strong>{translate('上传文件')}</strong>
      {hint && <span>{translate('拖拽上传至当前文件夹')}</span>}
    </div>
  );
