import { useState } from 'react';
import { translate } from '../foundation/i18n/i18n';
import { Button, type ButtonProps } from './Button';

interface RetryButtonProps extends Pick<ButtonProps, 'variant' | 'size'> {
  /** The button is busy until what it answers has come. */
  onRetry: () => unknown;
}

export function RetryButton({ onRetry, ...look }: RetryButtonProps) {
  const [isBusy, setBusy] = useState(false);
  const retry = async () => {
    setBusy(true);
    try {
      await onRetry();
    } finally {
      setBusy(false);
    }
  };
  return (
    <Button {...look} loading={isBusy} onClick={() => void retry()}>
      {translate('重试')}
    </Button>
  );
}
