import { translate } from '../../foundation/i18n/i18n';
import { IconButton } from '../../kit';

interface FileFavButtonProps {
  favorited: boolean;
  onToggle: () => void;
}

export const FileFavButton = ({ favorited, onToggle }: FileFavButtonProps) => (
  <IconButton
    size="small"
    tabIndex={-1}
    icon={favorited ? 'star-filled' : 'star'}
    label={favorited ? translate('取消收藏') : translate('收藏')}
    pressed={favorited}
    onClick={onToggle}
  />
);
