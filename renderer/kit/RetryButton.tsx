import { translate } from '../foundation/i18n/i18n';
import { BusyButton } from './BusyButton';
import type { ButtonProps } from './Button';

interface RetryButtonProps extends Pick<ButtonProps, 'variant' | 'size'> {
  onRetry: () => unknown;
}

export const RetryButton = ({ onRetry, ...look }: RetryButtonProps) => (
  <BusyButton {...look} onClick={onRetry}>
    {translate('重试')}
  </BusyButton>
);
