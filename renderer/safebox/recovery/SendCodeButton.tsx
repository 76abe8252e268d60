import { useEffect, useState } from 'react';
import { messageOf } from '../../foundation/errors';
import { translate } from '../../foundation/i18n/i18n';
import { Button } from '../../kit';
import type { SafeCodeTarget } from '../records';
import { useSafeBox } from '../service/useSafeBox';

/** In milliseconds, from one code to the next. */
const pause = 120_000;

interface SendCodeButtonProps {
  /** Nothing while codes can't be sent there. */
  target: SafeCodeTarget | undefined;
  /** For an owner who has forgotten the password. */
  isReset?: boolean;
  /** Hears an empty text when the last failure doesn't count any more. */
  onError: (text: string) => void;
  onSent?: () => void;
}

/** Sends a code to a phone or mailbox, and tells when the next one can go. */
export function SendCodeButton({ target, isReset, onError, onSent }: SendCodeButtonProps) {
  const { sendCode } = useSafeBox();
  const [isSending, setSending] = useState(false);
  const [sentAt, setSentAt] = useState(Number.NEGATIVE_INFINITY);
  const countdown = useCountdown(sentAt + pause);

  const send = async () => {
    if (!target) return;
    setSending(true);
    onError('');
    try {
      await sendCode.runOrThrow(target, isReset);
      setSentAt(Date.now());
      onSent?.();
    } catch (error) {
      onError(messageOf(error) || translate('验证码发送失败'));
    } finally {
      setSending(false);
    }
  };
  const isAgain = isReset && sentAt > 0;
  return (
    <Button loading={isSending} disabled={!target || countdown > 0} onClick={() => void send()}>
      {countdown > 0
        ? translate('重发 {{countdown}}s', { countdown })
        : isSending
          ? translate('发送中...')
          : isAgain
            ? translate('重新发送')
            : translate('发送验证码')}
    </Button>
  );
}

/** How many seconds are left. */
function useCountdown(end: number): number {
  const left = Math.max(0, Math.ceil((end - Date.now()) / 1000));
  const [, setTick] = useState(0);
  const isRunning = left > 0;
  useEffect(() => {
    if (!isRunning) return;
    const timer = setInterval(() => setTick(tick => tick + 1), 1000);
    return () => clearInterval(timer);
  }, [isRunning]);
  return left;
}
