import type { UserInfo } from '../../foundation/account/records';
import { translate } from '../../foundation/i18n/i18n';
import { KitIcon, ProgressBar } from '../../kit';
import { storageText } from './storageText';
import './StorageButton.css';

interface StorageButtonProps extends Pick<UserInfo, 'usedSpace' | 'totalSpace'> {
  onClick: () => void;
}

export const StorageButton = ({ usedSpace, totalSpace, onClick }: StorageButtonProps) => {
  const isFull = usedSpace >= totalSpace;
  return (
    <button type="button" className="storage-button" onClick={onClick}>
      <span className="storage-button__text">
        <span className="storage-button__sizes">
          <span className={isFull ? 'storage-button__full' : undefined}>{storageText(usedSpace)}</span>
          {`\u00A0/\u00A0${storageText(totalSpace)}`}
        </span>
        <span className="storage-button__view">
          {translate('查看')}
          <KitIcon id="chevron-right" size={12} />
        </span>
      </span>
      <ProgressBar
        value={usedSpace / totalSpace}
        status={isFull ? 'error' : 'normal'}
        label={translate('存储空间')}
      />
    </button>
  );
};
