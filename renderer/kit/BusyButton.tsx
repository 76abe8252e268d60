import { useState } from 'react';
import { Button, type ButtonProps } from './Button';

interface BusyButtonProps extends Pick<ButtonProps, 'variant' | 'size' | 'children'> {
  /** The button is busy until what it answers has come. */
  onClick: () => unknown;
}

export function BusyButton({ onClick, ...look }: BusyButtonProps) {
  const [isBusy, setBusy] = useState(false);
  const act = async () => {
    setBusy(true);
    try {
      await onClick();
    } finally {
      setBusy(false);
    }
  };
  return <Button {...look} loading={isBusy} onClick={() => void act()} />;
}
