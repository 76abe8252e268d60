import { translate } from '../../foundation/i18n/i18n';
import { IconButton, ProgressBar } from '../../kit';
import './OpenProgressCell.css';

interface OpenProgressCellProps {
  openState?: { status: string; progress: number };
  onCancel: () => void;
}

/** How far a file is on its way into a local application. */
export function OpenProgressCell({ openState, onCancel }: OpenProgressCellProps) {
  if (!openState) return null;
  const isDownloading = openState.status === 'downloading';
  const text = isDownloading ? `${Math.round(openState.progress)}%` : translate('打开中...');
  return (
    <span className="open-progress">
      <ProgressBar label={text} value={openState.progress / 100} indeterminate={!isDownloading} />
      {text}
      {/* No menu offers this: Tab has to lead there. */}
      <IconButton size="small" icon="close" label={translate('取消')} onClick={onCancel} />
    </span>
  );
}
